import { isMac } from '@/shared/platform'
import { lumo } from '../lumo'
import { danmulive } from '../windows/danmu-window'
import { overFullScreen } from '../windows/overlays'
import { listen } from './answer'

export function answerDanmuWindow(): void {
  lumo.danmuliveWin = danmulive

  listen('open-danmu-live', options => {
    danmulive.show(options)
    if (isMac()) danmulive.win?.setVisibleOnAllWorkspaces(true, overFullScreen)
  })
  // Not `close`: a window that is still closing would swallow the next request to open it.
  listen('close-danmu-live', () => danmulive.destroy())
}
