/*
 * Opens and controls the web lesson's window on messages from the pages; the window's state stays
 * in its own module.
 */
import { setFullScreen } from '../windows/full-screen'
import { maximizeWebLesson, openWebLesson, webLessonWindow } from '../windows/web-lesson-window'
import { listen } from './answer'

export function answerWebLesson(): void {
  listen('open-webview', openWebLesson)
  listen('close-webview', () => webLessonWindow.close())
  listen('minimize-webview', () => webLessonWindow.minimize())
  listen('maximize-webview', maximizeWebLesson)
  listen('fullscreen-webview', flag => setFullScreen(webLessonWindow.win, flag))
}
