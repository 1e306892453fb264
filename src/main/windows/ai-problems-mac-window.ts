import { screen } from '@/shell'
import { lumo } from '../lumo'
import { makeRoomFor } from './beside-powerpoint'
import { windowModule } from './window-module'

const width = 328

let localPath: string | undefined
let isClosing = false

const questions = windowModule({
  name: 'problem-macos',
  key: 'AIMacOSProblemWin',
  appears: 'at once',
  devTools: 'CommandOrControl+Shift+k',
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
  address: () => ({
    page: 'teacher',
    route: 'ai-problems-macos',
    query: localPath ? { path: localPath } : undefined,
  }),
  initEvent(win) {
    isClosing = false
    win.on('close', event => {
      if (isClosing || lumo.willQuitApp) return
      isClosing = true
      // The page needs its connection to end its task.
      event.preventDefault()
      questions.send('ai-problems-stop-tasks')
      setTimeout(() => win.isDestroyed() || win.close(), 100)
    })
  },
})

/** The question window on macOS, beside PowerPoint. */
export const aiProblemsMacWindow = Object.assign(questions, {
  show(path?: string): void {
    if (path) localPath = path
    // The add-in may ask for it again while it closes.
    if (questions.win && isClosing) return void questions.win.once('closed', () => this.show())
    const isOpen = Boolean(questions.win)
    const win = questions.create()
    if (isOpen) win.show()
    if (isOpen && path) questions.send('ai-problems-file', { path: encodeURIComponent(path) })
    makeRoomFor(win, width, screen.getPrimaryDisplay().workArea.height)
  },
  /** The presentation that the window was last opened for. */
  lastPath: () => localPath,
})
