import { screen } from '@/shell'
import { lumo } from '../lumo'
import { whenHandleIsKnown } from './native-handle'
import { windowModule } from './window-module'

const width = 328

/** The presentation that the window was last opened for. */
let localPath: string | undefined
/** The handle that the add-in knows. */
let hwnd: number | undefined
let isClosing = false

const questions = windowModule({
  name: 'problem',
  appears: 'at once',
  devTools: 'CommandOrControl+Shift+k',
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
  address: () => ({
    page: 'teacher',
    route: 'ai-problems',
    query: localPath ? { path: localPath } : undefined,
  }),
  initEvent(win) {
    isClosing = false
    win.on('close', () => (isClosing = true))
    return tellClosed
  },
})

const tellClosed = () => lumo.store.dispatch('sendAddinMsg', { op: 'closeonekeywnd', hwnd })

/** The questions made from the slides, beside the presentation. The add-in opens and places it. */
export const aiProblemsWindow = Object.assign(questions, {
  show(path?: string): void {
    if (path) localPath = path
    // The add-in may ask for it again while it closes.
    if (questions.win && isClosing) return void questions.win.once('closed', () => this.show())
    const isOpen = Boolean(questions.win)
    const win = questions.create()
    if (isOpen) win.show()
    if (isOpen && path) questions.send('ai-problems-file', { path: encodeURIComponent(path) })
    setTimeout(
      () =>
        whenHandleIsKnown(win, handle => {
          hwnd = handle
          lumo.store.dispatch('sendAddinMsg', { op: 'onekeysetquestions', hwnd })
        }),
      isOpen ? 0 : 30,
    )
  },
  closeAfter(milliseconds: number): void {
    const { win } = questions
    if (!win) return
    isClosing = true
    setTimeout(() => questions.win === win && this.close(), milliseconds)
  },
  /** The add-in hears of it twice: now and when the window has closed. */
  close(): void {
    if (!questions.win) return
    tellClosed()
    questions.win.close()
  },
})
