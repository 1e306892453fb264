/**
 * Every message between a page and the main process, declared once. The bridge in the page and the
 * handlers in the main process are both checked against these tables, so a new channel is one line here,
 * a handler in src/main/channels and a call in the page.
 */
import type { LessonType } from './constants'
import type { Platform } from './platform'
import type { AIAgent } from './records/ai'
import type { Id } from './records/id'
import type { NormalSet } from './records/settings'
import type { RunningProgram } from './records/system'
import type { UpdateMessage } from './records/update'
import type { User } from './records/user'

/** A page tells the main process something and goes on. */
export interface Sends {
  /** The main window's page can be used. */
  'main-renderer-ready': void
  /** The page wants the shared store: its state now, then every change. */
  'store-join': void
  'store-dispatch': StoreMessage
  /** A line of a page's console for the log file that all windows share. Secrets are masked already. */
  'renderer-log': { level: 'info' | 'error'; text: string }

  // The main window's title bar. Whoever leaves a lesson that goes on gets the home layout instead.
  'win-close': { page?: 'teacher' | 'student' }
  'win-minimize': void
  'toggle-full-screen': boolean
  /** The whole work area, or 1040 by 640. */
  'toggle-maximize': boolean

  // What the main window's and the settings window's pages ask for; they use `indexIpc`.
  'login-user-info': User
  'user-logout': void
  /** Which AI agents the signed-in teacher has, and whether the add-in may show the assistant's buttons. */
  'ai-agents': AIAgents
  'teacher-preload': void
  'index-join-course': LessonContext
  'index-start-course': LessonContext | undefined
  'open-webview': { lessonId: Id }
  'close-webview': void
  'minimize-webview': void
  /** The whole work area, or 840 by 640. */
  'maximize-webview': boolean
  'fullscreen-webview': boolean
  'index-open-setting': SettingWindow
  'index-close-setting': void
  'index-update-normalset': Partial<NormalSet>
  'index-win-resize': WindowCommand
  'closed-login-win': void
  'closed-open-lesson': LessonContext
  'close-all-window': void
  'show-thank-win': void
  'close-thank-win': void
  'login-win-show': void
  /** Without taking the focus, before class opening is shown. */
  'pre-index-class-open': void
  /** An address for the system's browser, which gets only web addresses. */
  'open-external': string

  // Settings that the main process has to act on: `normalSet` has changed, or the computer's default edition.
  'toggle-laser-shortcut': void
  'toggle-screenshot-shortcut': void
  /** Index of an edition; 4294967295 clears the choice. */
  'change-default-server': { defaultServer: number }

  // New versions; the updater tells how it goes on "update-msg".
  'start-check-update': void
  /** The whole client, installed as it quits. During a lesson that waits for the lesson's end. */
  'download-update': void
  'cancel-download': void
  /** Does nothing before the download is complete and verified. */
  'app-install': void
  /** Replaces the program's folder only and restarts the client. */
  'app-partupdates': void

  // The main window before, during and after a lesson. "show-main-win" takes the focus, the others do not.
  'open-login': void
  'open-lesson': LessonContext | undefined
  'teacher-end-lesson': void
  /** The lesson that was followed as a student has ended. */
  'lesson-ended': void
  'teacher-quit-lesson': { minimize?: boolean } | undefined
  'hide-main-window': void
  'show-main-window': void
  'show-main-win': void
  'show-inactive-main-win': void
  'teacher-main-show': void
  'mac-main-show': void
  'mac-show-finished': { minimize?: boolean } | undefined
  /** A presentation file for the system's program. */
  'teacher-open-ppt': { name: string; path: string }
  /** Has Escape leave full screen whichever program has the focus. */
  'fullscreen-register-esc': void
  'fullscreen-unregister-esc': void
  /** Origin of the display on which the add-in shows its slides. */
  'move-external-screen': { left: number; top: number }
  'set-always-top': { alwaysOnTop: boolean }
  'toggle-win-focus': { focus: boolean }
  /** Clicks on the sending window reach what is below; with `forward` its page still sees the pointer move. */
  'set-ignore-mouse-events': { ignore: boolean; forward?: boolean }
  'send-msg-to-main': ProcessMessage
}

/**
 * A page asks, the main process answers. Each call takes one argument at most. Failures a user can mend are
 * part of the answer.
 */
export interface Calls {
  'get-log-path': () => string | null
  /** Opens the folder of the log files. */
  'open-logs': () => string | null
  /** Has the teacher choose a folder for "LumoraLog.zip"; null when he chooses none. */
  'export-logs': () => string | null
  /** Index of the server that this computer was set up for; -1 for none. Windows only. */
  'get-default-server': () => number
  'index-fetch-version': () => string
  /** Of the operating system, as it names it itself. */
  'system-version': () => string
  /** The language of the service's site or of the system, such as "zh-CN" or "en-US". */
  'user-lang': () => string
  /** The settings window's page can be seen: its loading view goes. */
  'stop-loading-view': () => void
  /** Starts a check that reports to the window of that name. */
  'check-for-updater': (options: { winName: string }) => void
  /** Echo requests to a host; `timeout` is in seconds for each. */
  'ping-host': (probe: { host: string; count: number; timeout: number }) => PingResult
  /** Resets the system's network stack, for which the system asks the teacher. False when he refuses. */
  'reset-network': () => boolean
  /** The first running program whose name contains `name`, in lower case. */
  'check-txmeet-launch': (options: { name: string }) => RunningProgram | null
  'teacher-lesson-fullscreen': () => true
  'teacher-lesson-exitscreen': () => true
  'check-screen-permission': () => { result: MediaAccess }
  'check-media-access-permission': (options: { type: 'microphone' | 'camera' | 'screen' }) => MediaAccess
}

/** The main process tells a page something. */
export interface Notices {
  'main-params': { logFilePath: string | null }
  'refresh-index': void
  'app-version': { version: string }
  'update-msg': UpdateMessage
  /** The program's folder has been replaced; the client restarts in a moment. */
  partUpdateReady: void
  /** The installed add-in is too old to show presentations. */
  'addin-not-support': void
  /** A display has gone while a cloud presentation filled the screen. */
  'control-endshow-wps': void
  /** The add-in is to end its slide show. */
  endshow: void
  /** From another window's page. */
  'message-from-process': ProcessMessage
  /** Once the whole state, then every change in the order in which the main process made them. */
  store: { state: unknown } | StoreMessage
}

/** What one window's page tells another's. */
export interface ProcessMessage {
  op: string
  data?: unknown
}

export interface PingResult {
  /** At least one reply came. */
  alive: boolean
  /** Average round trip in milliseconds, "unknown" without a reply. */
  avg: string
}

/** What the system lets the client see or hear. */
export type MediaAccess = 'not-determined' | 'granted' | 'denied' | 'restricted' | 'unknown'

export interface AIAgents {
  uid: Id
  agents: AIAgent[]
  /** True when it is missing. */
  showReference?: boolean
}

/** The lesson that the main window is to show, as far as its opener knows it. */
export interface LessonContext {
  lessonId?: Id
  classroomId?: Id
  courseId?: Id
  wakelesson?: boolean
  type?: LessonType
  source?: number
  from?: string
}

/** The settings window opens on a route of the teacher page. */
export interface SettingWindow {
  router?: string
  query?: Record<string, string | number>
  /** "addin": shown without taking the focus. */
  from?: string
}

/** What "index-win-resize" does to the main window, or to the settings window for "setting-…". */
export type WindowCommand =
  | { type: 'index-mini' | 'setting-mini' }
  | { type: 'index-close'; params: { alwaysOnTop: boolean } }
  | { type: 'setting-max'; params: boolean }
  | { type: 'main-resize'; params: { width: number; height: number } }

/** A change of the shared store by the name of its mutation; `src/store` knows the payload. */
export interface StoreMessage {
  type: string
  payload?: unknown
}

/** What is handed over with a channel's name: nothing where it carries nothing. */
export type PayloadOf<T> = [T] extends [void] ? [] : undefined extends T ? [payload?: T] : [payload: T]

/** What the preload gives every page of ours as `window.bridge`. */
export interface Bridge {
  readonly platform: Platform
  send<C extends keyof Sends>(channel: C, ...payload: PayloadOf<Sends[C]>): void
  invoke<C extends keyof Calls>(channel: C, ...args: Parameters<Calls[C]>): Promise<ReturnType<Calls[C]>>
  /** Listens until the returned function is called. */
  on<N extends keyof Notices>(channel: N, listener: (notice: Notices[N]) => void): () => void
}
