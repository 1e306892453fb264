import { bridge } from '@/renderer/common/bridge'
import { wantToShow } from '@/renderer/features/slides/presentation-source'
import { AddinStatusMap } from '@/shared/constants'
import type { OpenFile } from '@/shared/records/presentation'
import { useStore } from '@/store'
import { tryFullscreen } from './messages'

let timer: number | undefined
/** Aborts once the teacher shows something other than the file that was chosen last. */
let chosen: AbortSignal | undefined

/** The add-in has reported the presentation open, or it is no longer wanted. */
export const cancelTryFullscreen = () => window.clearTimeout(timer)

const isMac = bridge.platform === 'darwin'

/** Asks the add-in to show a file once the presentation program has had time to open it. Replaces an earlier request. */
export function scheduleTryFullscreen(path: string, delay = isMac ? 10_000 : 3000): void {
  cancelTryFullscreen()
  if (isMac && useStore().state.addinStatus === AddinStatusMap.NO) return
  timer = window.setTimeout(() => tryFullscreen(path), delay)
}

/** The presentation program is opening a file that the teacher has chosen here. */
export function showOnceOpen(path: string): void {
  chosen = wantToShow()
  chosen.addEventListener('abort', cancelTryFullscreen)
  scheduleTryFullscreen(path)
}

/** A file that has opened late: the teacher has gone on to something else. */
export const isOvertaken = (file: OpenFile | undefined): boolean =>
  file?.from === 'exe' && Boolean(chosen?.aborted)
