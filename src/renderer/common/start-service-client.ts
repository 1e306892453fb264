import type { PageStore } from '@/store'
import { watch } from 'vue'
import { API, keepServer } from './api'
import { request } from './request'
import { session } from './session'

declare global {
  interface Window {
    /** For the developer's console; code imports them. */
    request?: typeof request
    API?: typeof API
    session?: typeof session
  }
}

/** Every page calls this once, after its store is connected. */
export function startServiceClient(store: PageStore): void {
  window.request = request
  window.API = API
  window.session = session
  session.__APP_START_TIME__ = Date.now()
  // One window receives a lesson's token, and all of them need it.
  const takeToken = (auth: string) => void (session.Authorization = auth)
  watch(() => store.state.auth, takeToken, { immediate: true, flush: 'sync' })
  watch(() => store.state.serverInfo, keepServer, { immediate: true, flush: 'sync' })
}
