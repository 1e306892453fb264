import { bridge } from '@/renderer/common/bridge'
import { AddinStatusMap } from '@/shared/constants'
import { sameId } from '@/shared/records/id'
import { useStore } from '@/store'
import { watch } from 'vue'
import { updateUser, updateUserForMac } from './messages'

/**
 * The main window's side of the link with the presentation add-in, for the pages that take part in it: home,
 * sign-in, class opening and lesson. It keeps the add-in informed of who is signed in.
 */
export function useAddinLink(): void {
  const { state } = useStore()
  watch(
    () => state.user,
    (user, before) => {
      if (state.addinStatus === AddinStatusMap.NO) return
      if (bridge.platform !== 'darwin') updateUser(user)
      else if (!sameId(user?.id, before?.id)) updateUserForMac(user)
    },
  )
}
