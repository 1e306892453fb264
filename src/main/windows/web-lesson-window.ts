import { sameId, type Id } from '@/shared/records/id'
import { isMac } from '@/shared/platform'
import { screen } from '@/shell'
import { lumo } from '../lumo'
import { windowModule } from './window-module'

/** An older lesson that the teacher follows as a student. The main window is hidden meanwhile. */
export const webLessonWindow = windowModule<{ lessonId: Id }>({
  name: 'oldwebview',
  key: 'oldwebview',
  closesOnCrash: true,
  appears: 'at once',
  replaced: true,
  window: () => ({
    ...screen.getPrimaryDisplay().workAreaSize,
    title: 'Lumora',
    frame: false,
    transparent: true,
    resizable: isMac(),
    // As in the main window, which tells why.
    webPreferences: { disableHtmlFullscreenWindowResize: !isMac() },
  }),
  address: ({ lessonId = '' }) => ({ page: 'teacher', route: 'studentv2', query: { lessonid: lessonId } }),
  initEvent() {
    lumo.main.hide()
    // However it was closed, the client must not be left without a window.
    return () => {
      if (!lumo.willQuitApp && !webLessonWindow.win) lumo.main.show(true)
    }
  },
})

let shown: Id | undefined

export function openWebLesson({ lessonId }: { lessonId: Id }): void {
  if (!webLessonWindow.win || !sameId(shown, lessonId)) {
    shown = lessonId
    webLessonWindow.create({ lessonId })
    return
  }
  lumo.main.hide()
  webLessonWindow.show()
}

export function maximizeWebLesson(maximized: boolean): void {
  const { win } = webLessonWindow
  const { width, height } = maximized ? screen.getPrimaryDisplay().workAreaSize : { width: 840, height: 640 }
  win?.setResizable(!maximized)
  win?.setSize(width, height, true)
  win?.center()
}
