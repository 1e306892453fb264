import type { WindowCommand } from '@/shared/channels/home-window'
import type { LessonContext } from '@/shared/channels/lesson-window'
import type { SettingWindow } from '@/shared/channels/settings'
import type { Id } from '@/shared/records/id'
import type { NormalSet } from '@/shared/records/settings'
import type { User } from '@/shared/records/user'
import { bridge } from './bridge'
import { sleep } from './common-utils'

/** The home page's maximise button: full screen on macOS, the work area elsewhere. */
interface MaximizeCommand {
  type: 'index-max'
  platform: string
  params: boolean
}

/** The main-process calls of the main window's and the settings window's pages. */
export const indexIpc = {
  /** The main process stores the user and reads the session cookie. */
  sendLoginUserInfo: (user: User) => bridge.invoke('login-user-info', user),
  /** Gives the main window the student's layout. */
  sendJoinCourse: (lesson: LessonContext) => bridge.send('index-join-course', lesson),
  /** Gives the main window the teacher's lesson layout. */
  sendStartCourse: (lesson?: LessonContext) => bridge.send('index-start-course', lesson),
  /** Opens a lesson of an older version in the web lesson window. */
  openWebview: (options: { lessonId: Id }) => bridge.send('open-webview', options),
  /** Reads the session cookie before a lesson page opens. */
  preloadTeacher: () => bridge.send('teacher-preload'),
  fetchVersion: async (callback: (version: string) => void) =>
    callback(await bridge.invoke('index-fetch-version')),

  openSetting: (options: SettingWindow = {}) => bridge.send('index-open-setting', options),
  closeSetting: () => bridge.send('index-close-setting'),
  /** The settings page has rendered. */
  async stopLoadingView(): Promise<void> {
    await bridge.invoke('stop-loading-view')
    const root = document.getElementById('app')
    if (root) root.style.visibility = 'visible'
  },
  updateNormalSet: (settings: Partial<NormalSet>) => bridge.send('index-update-normalset', settings),

  /** Returns to the home layout, minimised, after a sign-in that the add-in requested. */
  closeLoginWin: () => bridge.send('closed-login-win'),
  /** The same after class opening. */
  closeOpenLesson: (lesson: LessonContext = {}) => bridge.send('closed-open-lesson', lesson),
  closeAllWindows: () => bridge.send('close-all-window'),
  resizeMainWindow: (size: { width: number; height: number }) =>
    bridge.send('index-win-resize', { type: 'main-resize', params: size }),
  sendWindowCommand(channel: 'index-win-resize', command: WindowCommand | MaximizeCommand): void {
    if (command.type !== 'index-max') bridge.send(channel, command)
    else bridge.send(command.platform === 'darwin' ? 'toggle-full-screen' : 'toggle-maximize', command.params)
  },

  /** Starts a check whose results go to the window of that name. */
  checkForUpdater: (options: { winName: string }) => bridge.invoke('check-for-updater', options),
  /** Opens a web address in the system's browser. */
  openExternal: (address: string) => bridge.send('open-external', address),
  /** The language of the service's site, or else of the system. */
  async getUserLang(): Promise<'zh_CN' | 'en'> {
    // Just after start-up, the cookies may still be loading.
    await sleep(2000)
    const lang = await bridge.invoke('user-lang')
    return lang.toLowerCase() === 'zh-cn' ? 'zh_CN' : 'en'
  },
}
