import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { useStore } from '@/store'
import { onScopeDispose, readonly, ref } from 'vue'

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

  void callService('GET', API.index.user_config, {}).then(reply => {
    // A change from the phone is newer than this reply.
    if (reply.ok && !isKnown) dispatch('setAnonymous', !reply.data.show_user_profile)
  })

  return readonly(showUserProfile)
}
