import { BrowserLiveEngine } from './browser-live-engine'
import type { EngineCreation, RtcEngine } from './engine-types'

let instance: BrowserLiveEngine | undefined

/** The window's one engine. Ours needs no account and logs with the page, so it ignores the creation record. */
export const engineFactory = {
  sharedInstance: (_creation: EngineCreation): RtcEngine => (instance ??= new BrowserLiveEngine()),
  destroy(): void {
    instance?.destroy()
    instance = undefined
  },
}
