import { danmulive } from '../windows/danmu-window'
import { listen } from './answer'

export function answerDanmuWindow(): void {
  listen('open-danmu-live', danmulive.show)
  // Not `close`: a window that is still closing would swallow the next request to open it.
  listen('close-danmu-live', () => danmulive.destroy())
}
