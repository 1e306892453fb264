/*
 * Defines a narrow question window in the right column of the primary display and makes room for
 * it when it is shown.
 */
import { screen } from '@/shell'
import { lumo } from '../lumo'
import { makeRoomFor, rightColumn } from './beside-powerpoint'
import { questionWindow } from './question-window'

const width = 328

/** The question window on macOS, beside PowerPoint. */
export const aiProblemsMacWindow = questionWindow({
  name: 'problem-macos',
  key: 'AIMacOSProblemWin',
  route: 'ai-problems-macos',
  window: () => ({
    ...rightColumn(width),
    ...{ minWidth: width, minHeight: 500 },
    title: '一键出题',
    alwaysOnTop: true,
    autoHideMenuBar: true,
  }),
  initEvent(win) {
    let isStopped = false
    win.on('close', event => {
      // The first close is held back while stopAndClose runs; the flag lets the next one through.
      // A quitting client is not delayed.
      if (isStopped || lumo.willQuitApp) return
      isStopped = true
      event.preventDefault()
      void aiProblemsMacWindow.stopAndClose()
    })
  },
  onShow: win => makeRoomFor(win, width, screen.getPrimaryDisplay().workArea.height),
})
