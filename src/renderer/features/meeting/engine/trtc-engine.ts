import { shallowRef } from 'vue'
import { BrowserEngine } from './browser-engine'
import type { TrtcEngine } from './engine-types'

/** The window's TRTC engine, once somebody has needed it. */
export const trtcEngine = shallowRef<TrtcEngine>()

export const getTrtcEngine = (): TrtcEngine => (trtcEngine.value ??= new BrowserEngine())

export function releaseTrtcEngine(): void {
  trtcEngine.value?.destroy()
  trtcEngine.value = undefined
}
