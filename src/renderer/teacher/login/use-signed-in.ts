import { bridge } from '@/renderer/common/bridge'
import { indexIpc } from '@/renderer/common/index-ipc'
import { useStore } from '@/store'
import { useRouter } from 'vue-router'
import { updateUserForMac } from '../common/addin/messages'
import { useUserSettings } from '../common/user-settings'

/** Navigates after a sign-in: to the home page, or back to the add-in if that requested it. */
export function useSignedIn(isForAddin: () => boolean): () => Promise<void> {
  const { dispatch } = useStore()
  const router = useRouter()
  const { fetchRemoteUserInfo } = useUserSettings()

  async function returnToAddin(): Promise<void> {
    const user = await fetchRemoteUserInfo()
    await router.replace('/index')
    setTimeout(() => {
      indexIpc.closeLoginWin()
      dispatch('setUser', user)
    }, 100)
    if (bridge.platform === 'darwin') updateUserForMac(user)
  }

  return async () => {
    bridge.send('signed-in')
    if (!isForAddin()) return void (await router.push('/index'))
    await returnToAddin().catch(async error => {
      console.error('[routerChange] exception:%s', error)
      // The home page tries for longer, and tells the add-in too.
      await router.replace('/index')
      indexIpc.closeLoginWin()
    })
  }
}
