import { bridge } from '@/renderer/common/bridge'
import { AddinStatusMap } from '@/shared/constants'
import { useStore } from '@/store'

let timer: number | undefined

/** The add-in has reported the presentation open, or it is no longer wanted. */
export const cancelTryFullscreen = () => window.clearTimeout(timer)

/** Asks the add-in to show a file once the presentation program has had time to open it. Replaces an earlier request. */
export function scheduleTryFullscreen(path: string, delay = 3000): void {
  const { state, dispatch } = useStore()
  const message = { op: 'tryfullscreen', path } as const
  cancelTryFullscreen()
  if (bridge.platform !== 'darwin') timer = window.setTimeout(() => dispatch('sendAddinMsg', message), delay)
  else if (state.addinStatus !== AddinStatusMap.NO)
    timer = window.setTimeout(() => dispatch('sendMacAddinMsg', message), 10_000)
}
