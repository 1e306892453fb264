import { choosePath } from '../choose-path'
import { lumo } from '../lumo'
import {
  closeDirector,
  directorLessonWindow,
  directorSaved,
  directorWindow,
} from '../windows/director-windows'
import { isFullScreen } from '../windows/full-screen'
import { externalDisplay } from '../windows/window-module'
import { answer, listen, notify } from './answer'

/** The director's two windows, and what one of them says to the other. */
export function answerDirector(): void {
  let minimizing: NodeJS.Timeout | undefined

  listen('open-director', () => {
    directorWindow.show()
    clearTimeout(minimizing)
    // With an expired sign-in, its login page is needed.
    minimizing = setTimeout(() => lumo.store.state.user && lumo.main.minimize(), 2000)
  })
  listen('open-director-editor', () => directorWindow.maximize())
  listen('open-director-lesson', options => {
    directorWindow.setMiniSize(options.externalDisplay)
    // What the last lesson's station has sent after its window had closed.
    directorLessonWindow.discard()
    directorLessonWindow.show(options)
  })
  listen('close-director', () => {
    clearTimeout(minimizing)
    closeDirector()
  })
  listen('director-saved', directorSaved)

  listen('director-lesson-ready', (_none, win) => {
    directorLessonWindow.ready()
    // The window may have gone there before this page listened, or with a page that has crashed.
    notify(win, 'director-fullscreen-changed', isFullScreen(win))
  })
  listen('pause-record-lesson', () => directorLessonWindow.sendWhenReady('pause-record-lesson'))
  listen('resume-record-lesson', () => directorLessonWindow.sendWhenReady('resume-record-lesson'))

  listen('save-location', async () => directorWindow.send('save-location-success', await chooseFolder()))
  listen('check-external-display', () =>
    directorWindow.send('check-external-display', Boolean(externalDisplay())),
  )
  listen('director-toggle-fullscreen', () => directorLessonWindow.toggleFullScreen())
  answer('GET_LESSON_WIN_SOURCE_ID', () => directorLessonWindow.getMediaSourceId(), null)
}

/** Returns an empty string if the user cancels or the dialog fails. */
async function chooseFolder(): Promise<string> {
  const { win } = directorWindow
  if (!win) return ''
  const title =
    lumo.store.state.normalSet.lang === 'en' ? 'Choose where to save the file' : '选择文件保存位置'
  try {
    return (await choosePath(win, { title, properties: ['openDirectory'] })) ?? ''
  } catch (error) {
    console.error('[save-location] exception:%s', error)
    return ''
  }
}
