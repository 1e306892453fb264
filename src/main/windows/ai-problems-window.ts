import { screen } from '@/shell'
import { lumo } from '../lumo'
import { whenHandleIsKnown } from './native-handle'
import { questionWindow } from './question-window'

const width = 328

/** The handle that the add-in knows. */
let hwnd: number | undefined

const tellClosed = () => lumo.store.dispatch('sendAddinMsg', { op: 'closeonekeywnd', hwnd })

const questions = questionWindow({
  name: 'problem',
  route: 'ai-problems',
  window() {
    const { workArea, scaleFactor } = screen.getPrimaryDisplay()
    return {
      ...{ width, height: workArea.height, x: workArea.x + workArea.width - width, y: workArea.y },
      minWidth: scaleFactor > 1 ? Math.floor(width / scaleFactor) : 300,
      minHeight: 350,
      title: '一键出题',
      frame: false,
      skipTaskbar: true,
      autoHideMenuBar: true,
    }
  },
  initEvent: () => tellClosed,
  onShow(win, isNew) {
    const announce = () =>
      whenHandleIsKnown(win, handle => {
        hwnd = handle
        lumo.store.dispatch('sendAddinMsg', { op: 'onekeysetquestions', hwnd })
      })
    setTimeout(announce, isNew ? 30 : 0)
  },
})

/** The questions made from the slides, beside the presentation. The add-in opens and places it. */
export const aiProblemsWindow = Object.assign(questions, {
  /** The add-in hears of it twice: now and when the window has closed. */
  close(): void {
    if (!questions.win) return
    tellClosed()
    questions.win.close()
  },
})
