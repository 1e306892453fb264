import type { BrowserWindow } from '@/shell'
import { setTimeout as pause } from 'node:timers/promises'
import { lumo } from '../lumo'
import { queueUntilReady, windowModule, type WindowKind } from './window-module'

interface QuestionWindowKind extends Pick<WindowKind<object>, 'name' | 'key' | 'window' | 'initEvent'> {
  route: string
  onShow(win: BrowserWindow, isNew: boolean): void
}

/** How long the hidden window waits for its page. A task that goes on would block the teacher's next one. */
const stopTimeout = 1000

let onTaskStopped = () => {}

/** The page has stopped its task. */
export const taskStopped = (): void => onTaskStopped()

/**
 * What the question windows of both systems have in common. Each is for one presentation at a time. What its page has
 * asked for goes by `send`: one that still loads would take another presentation's slides for its own.
 */
export function questionWindow({ route, onShow, initEvent, ...kind }: QuestionWindowKind) {
  /** The presentation that the window was last opened for. */
  let localPath: string | undefined
  let isClosing = false
  let isStopping = false
  /** It has been asked for again while it closes. */
  let reopens = false

  const questions = queueUntilReady(
    windowModule({
      ...kind,
      appears: 'at once',
      closesOnCrash: true,
      devTools: 'CommandOrControl+Shift+k',
      address: () => ({ page: 'teacher', route, query: localPath ? { path: localPath } : undefined }),
      initEvent(win, options) {
        isClosing = isStopping = reopens = false
        win.on('close', () => {
          // Closed once more, and not by `stopAndClose`.
          if (isStopping) reopens = false
          isClosing = true
        })
        return initEvent?.(win, options)
      },
    }),
  )

  function show(path?: string): void {
    if (path) localPath = path
    if (questions.win && isClosing) return void (reopens = true)
    const isNew = !questions.win
    // What the last window's page was not ready for.
    if (isNew) questions.discard()
    const win = questions.create()
    if (isNew) win.once('closed', () => reopens && !lumo.willQuitApp && show())
    else win.show()
    if (!isNew && path) questions.sendWhenReady('ai-problems-file', { path: encodeURIComponent(path) })
    onShow(win, isNew)
  }

  return Object.assign(questions, {
    show,
    lastPath: () => localPath,
    /** The page stops its task first, for which it needs its connection. */
    async stopAndClose(): Promise<void> {
      const { win } = questions
      reopens = false
      if (!win || isStopping) return
      isClosing = isStopping = true
      const stopped = new Promise<void>(done => (onTaskStopped = done))
      questions.sendWhenReady('ai-problems-stop-tasks')
      await pause(100)
      if (questions.win === win) win.hide()
      await Promise.race([stopped, pause(stopTimeout)])
      if (questions.win !== win) return
      isStopping = false
      questions.close()
    },
  })
}
