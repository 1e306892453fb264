import { bridge } from '@/renderer/common/bridge'
import { AddinStatusMap } from '@/shared/constants'
import { useStore } from '@/store'
import { tryFullscreen } from './messages'

let timer: number | undefined
/** The file that was chosen last. The signal aborts once the teacher shows something else. */
let chosen: { path: string; signal: AbortSignal } | undefined

/** The add-in has reported the presentation open, or it is no longer wanted. */
export const cancelTryFullscreen = () => window.clearTimeout(timer)

const isMac = () => bridge.platform === 'darwin'

/** Asks the add-in to show a file once the presentation program has had time to open it. Replaces an earlier request. */
export function scheduleTryFullscreen(path: string, delay = isMac() ? 10_000 : 3000): void {
  cancelTryFullscreen()
  if (isMac() && useStore().state.addinStatus === AddinStatusMap.NO) return
  timer = window.setTimeout(() => tryFullscreen(path), delay)
}

/** The presentation program is opening a file that the teacher has chosen here. */
export function showOnceOpen(path: string, signal: AbortSignal): void {
  chosen = { path, signal }
  scheduleTryFullscreen(path)
}

/** On macOS the add-in may name the folder in another way. */
export const isSameFile = (known: string, path: string): boolean =>
  known.includes(path.slice(path.lastIndexOf('/') + 1))

/** False if the teacher has gone on before the chosen file was open, undefined for any other file. */
export const isStillWanted = (path: string): boolean | undefined =>
  chosen && isSameFile(chosen.path, path) ? !chosen.signal.aborted : undefined
