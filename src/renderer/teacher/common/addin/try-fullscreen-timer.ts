import { bridge } from '@/renderer/common/bridge'
import { AddinStatusMap } from '@/shared/constants'
import { useStore } from '@/store'
import { tryFullscreen } from './messages'

let timer: number | undefined

/** The add-in has reported the presentation open, or it is no longer wanted. */
export const cancelTryFullscreen = () => window.clearTimeout(timer)

const isMac = bridge.platform === 'darwin'

/** Asks the add-in to show a file once the presentation program has had time to open it. Replaces an earlier request. */
export function scheduleTryFullscreen(path: string, delay = isMac ? 10_000 : 3000): void {
  cancelTryFullscreen()
  if (isMac && useStore().state.addinStatus === AddinStatusMap.NO) return
  timer = window.setTimeout(() => tryFullscreen(path), delay)
}
