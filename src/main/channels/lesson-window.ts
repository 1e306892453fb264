import { isMac } from '@/shared/platform'
import { app } from '@/shell'
import { storeSession } from '../cookies'
import { lumo } from '../lumo'
import { openPresentation } from '../presentation-file'
import { followEscape, followEscapeUse, followScreenshotSetting } from '../shortcuts'
import { onAirEnded } from '../windows/closing'
import { closeCompanion } from '../windows/companion-windows'
import { livePresetWindow } from '../windows/live-windows'
import { moveToExternalScreen } from '../windows/external-screen'
import { laserWin } from '../windows/laser-window'
import { coverMacSlideShow, endMacSlideShow } from '../windows/main-window-place'
import { placeOverlays } from '../windows/overlays'
import { screenshotWin } from '../windows/screenshot-windows'
import { settingsWindow } from '../windows/settings-window'
import { webLessonWindow } from '../windows/web-lesson-window'
import { answer, listen } from './answer'

/** Channels for the main window during a lesson: its size for each page, full screen, and the return to home. */
export function answerLessonWindow(): void {
  const { main, store } = lumo

  listen('teacher-preload', storeSession)
  listen('on-air-ended', () => onAirEnded())
  listen('open-login', () => main.router('login'))
  listen('open-lesson', () => {
    main.showInactive()
    main.router('classOpening')
  })
  listen('closed-open-lesson', goHomeMinimized)
  listen('closed-login-win', () => {
    goHomeMinimized()
    main.setOnTop(false)
  })
  listen('index-start-course', () => {
    main.router('teacher')
    // It shares the floating camera with a live.
    livePresetWindow.close()
    followScreenshotSetting(true)
    setTimeout(() => lumo.willQuitApp || laserWin.preLoad(), 3000)
  })
  listen('lesson-page-opened', () => {
    if (main.isIntray && !main.isShown()) main.send('in-background', true)
  })
  listen('index-join-course', () => {
    main.router('student')
    // A teacher who has become a student had them.
    screenshotWin.close()
    followScreenshotSetting(false)
  })
  listen('teacher-end-lesson', leaveLesson)
  listen('lesson-ended', leaveLesson)
  listen('answers-unsent', areUnsent => (main.hasUnsentAnswers = areUnsent))
  listen('teacher-quit-lesson', quitLesson)
  listen('close-all-window', () => {
    settingsWindow.close()
    webLessonWindow.close()
    main.show()
  })
  listen('hide-main-window', () => main.hide())
  listen('show-main-window', () => main.showInactive())
  listen('show-main-win', () => main.show())
  listen('show-inactive-main-win', () => main.win?.showInactive())
  listen('teacher-open-ppt', ({ path }) => openPresentation(path))
  listen('send-msg-to-main', message => message.op && main.send('message-from-process', message))

  answer('teacher-lesson-fullscreen', () => enterFullScreen(true))
  answer('teacher-lesson-exitscreen', () => enterFullScreen(false))
  listen('fullscreen-register-esc', () => followEscape(true))
  listen('fullscreen-unregister-esc', () => followEscape(false))
  listen('uses-escape', followEscapeUse)
  store.subscribe(({ type }) => {
    if (type === 'setLaster' || type === 'reset') followEscape()
  })
  // From one of our windows to the next, both come in this order.
  const followFocus = (hasFocus: boolean) => () => {
    main.send('client-focus', hasFocus)
    followEscape()
  }
  app.on('browser-window-blur', followFocus(false))
  app.on('browser-window-focus', followFocus(true))
  listen('teacher-main-show', () => {
    main.show()
    main.setFullScreen(true)
    main.checkWinFullscreen()
  })
  listen('mac-main-show', coverMacSlideShow)
  listen('mac-show-finished', endMacSlideShow)
  listen('move-external-screen', moveToExternalScreen)
}

/** Returns to the home layout and closes what belongs to the lesson. */
export function leaveLesson(): void {
  lumo.main.router('index')
  closeCompanion()
  screenshotWin.close()
  followScreenshotSetting(false)
}

function goHomeMinimized(): void {
  lumo.main.router('index')
  lumo.main.minimize()
}

function quitLesson({ minimize = true }: { minimize?: boolean } = {}): void {
  const { main } = lumo
  if (minimize) main.setFullScreen(false)
  setTimeout(() => {
    if (minimize) main.minimize()
    // A show of our own may have begun in its place.
    else if (!lumo.store.state.fullscreen) main.setNormal()
  }, 100)
}

function enterFullScreen(flag: boolean): true {
  // The phone can start a show while the window is minimised or behind another program's.
  if (flag) lumo.main.show()
  lumo.main.setFullScreen(flag)
  if (!flag && !isMac()) placeOverlays()
  return true
}
