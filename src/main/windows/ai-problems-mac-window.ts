import { screen } from '@/shell'
import { lumo } from '../lumo'
import { makeRoomFor } from './beside-powerpoint'
import { questionWindow } from './question-window'

const width = 328

/** The question window on macOS, beside PowerPoint. */
export const aiProblemsMacWindow = questionWindow({
  name: 'problem-macos',
  key: 'AIMacOSProblemWin',
  route: 'ai-problems-macos',
  window() {
    const { workArea } = screen.getPrimaryDisplay()
    return {
      ...{ x: workArea.x + workArea.width - width, y: workArea.y, width, height: workArea.height },
      ...{ minWidth: width, minHeight: 500 },
      title: '一键出题',
      alwaysOnTop: true,
      skipTaskbar: true,
      autoHideMenuBar: true,
    }
  },
  initEvent(win) {
    let isStopped = false
    win.on('close', event => {
      if (isStopped || lumo.willQuitApp) return
      isStopped = true
      event.preventDefault()
      void aiProblemsMacWindow.stopAndClose()
    })
  },
  onShow: win => makeRoomFor(win, width, screen.getPrimaryDisplay().workArea.height),
})
