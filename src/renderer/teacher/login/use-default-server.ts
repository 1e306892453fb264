import { bridge } from '@/renderer/common/bridge'
import { findServer, serverList } from '@/shared/service-constants'
import { useStore } from '@/store'
import { ref, watch } from 'vue'
import { useRoute } from 'vue-router'
import { chooseServer } from '../common/choose-server'
import { readLessonLink } from '../common/lesson-link'

/**
 * Applies this computer's default server. On first start it is only highlighted for the teacher to confirm;
 * later it replaces the last used server, unless the user or a link has just chosen one.
 */
export function useDefaultServer() {
  const { state } = useStore()
  const route = useRoute()
  /** Index of the highlighted server. */
  const highlighted = ref<number>(serverList[0].index)

  async function checkDefaultServer(): Promise<void> {
    // A join link chooses its own server.
    if (route.query.si !== undefined || readLessonLink(state.deepLinks)) return
    const chosen = state.serverInfo.index
    const { defaultServer } = state.normalSet
    if (defaultServer !== -1) {
      if (!findServer(defaultServer)) return
      if (chosen === -1) highlighted.value = defaultServer
      else if (chosen !== defaultServer) chooseServer(defaultServer)
    } else if (chosen === -1 && bridge.platform === 'win32') {
      const installed = await bridge.invoke('get-default-server')
      if (findServer(installed)) highlighted.value = installed
    }
  }

  const check = () =>
    checkDefaultServer().catch(error => console.error('[checkDefaultServer] exception:%s', error))
  void check()
  watch(
    () => state.normalSet.defaultServer,
    index => index !== -1 && check(),
  )
  return highlighted
}
