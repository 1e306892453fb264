import { bridge } from '@/renderer/common/bridge'
import { findServer, serverList } from '@/shared/service-constants'
import { useStore } from '@/store'
import { ref, watch } from 'vue'
import { useRoute } from 'vue-router'
import { chooseServer } from '../common/choose-server'
import { readLessonLink } from '../common/lesson-link'

/**
 * The server that this computer is set up for. On a new computer its row is highlighted and the teacher
 * confirms; where another one was used last it takes that one's place, unless somebody has just chosen.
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
