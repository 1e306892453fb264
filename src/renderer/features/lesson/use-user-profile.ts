import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { untilAnswered, whileWanted } from '@/renderer/common/until-answered'
import { useStore } from '@/store'
import { getCurrentScope, onScopeDispose, readonly, ref } from 'vue'

/**
 * Whether a page may show students' names and avatars on the class screen. False until the teacher's setting has
 * been read; afterwards it follows the store's `anonymous`, which the teacher's phone can change.
 */
export function useShowUserProfile() {
  const { dispatch, subscribe } = useStore()
  const showUserProfile = ref(false)
  let isKnown = false

  onScopeDispose(
    subscribe(({ type, payload: hide }) => {
      if (type !== 'setAnonymous') return
      isKnown = true
      showUserProfile.value = !hide
      dispatch('setNormalSet', { show_user_profile: !hide })
    }),
  )

  const page = getCurrentScope()
  const read = () => callService('GET', API.index.user_config, {})
  // A change from the phone is newer than the reply.
  void untilAnswered(
    read,
    whileWanted(() => page?.active && !isKnown),
  ).then(reply => {
    if (reply.ok) dispatch('setAnonymous', !reply.data.show_user_profile)
  })

  return readonly(showUserProfile)
}
