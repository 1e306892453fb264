import type { FromAddin, FromMacAddin } from '@/shared/addin-messages'
import type { AIAgents } from '@/shared/channels/sign-in'
import type { User } from '@/shared/records/user'
import type { BrowserWindow } from '@/shell'
import type { MasterStore } from '@/store/master'
import type { PipeServer } from './addin/pipe-server'
import type { SystemEventHook } from './platform/input-hook'
import type { MainWindow } from './windows/main-window'

/** Who started the client; undefined when it was the teacher. */
export type LaunchSource = 'addin' | 'macAddin' | undefined

/** No add-in, linked, or closing: then the client waits a while for it to come back. */
export const AddinLink = { NONE: 0, LINKED: 1, CLOSING: 2 } as const
export type AddinLink = (typeof AddinLink)[keyof typeof AddinLink]

/** Windows that other parts of the client find by name. */
export type WindowKey =
  | 'main'
  | 'settingWin'
  | 'thank'
  | 'oldwebview'
  | 'danmulive'
  | 'laser'
  | 'liveAvatarWin'
  | 'livePreview'
  | 'preset'
  | 'director'
  | 'lecture-assistant'
  | 'instruction'
  | 'moocVideoWin'
  | 'webVideoWin'
  | 'libsWin'
  | 'exerciselibWin'
  | 'user'
  | 'AIMacOSProblemWin'
  | 'AIMacOSProblemTipWin'

/** What the windows beside a presentation need of the add-in link on macOS. */
export interface MacAddinLink {
  /** Messages reach the add-in; otherwise they are dropped. */
  isLinked(): boolean
  /** Places the presentation program's active window. */
  resizePowerpoint(left: number, top: number, right: number, bottom: number): void
  /** The same by its size, which also holds on another display. */
  setPowerpointBounds(left: number, top: number, width: number, height: number): void
  /** The question window's macros. Slides are counted from 1, and `questions` is JSON text. */
  parseSlides(path: string): void
  parseSlide(index: number): void
  clearParseCache(): void
  insertQuestions(questions: string): void
}

/** What the main process's modules share. */
export interface Lumo {
  readonly from: LaunchSource
  readonly store: MasterStore
  readonly main: MainWindow
  /** Open windows by key; a key is missing while its window is closed. */
  readonly windows: { [key in WindowKey]?: BrowserWindow }
  /** The signed-in user as the main window's page reported it. */
  user?: User
  /** The user's AI agents, as the same page reported them. */
  AIAgents?: AIAgents
  /** The add-in shows the assistant's buttons. */
  AICourseShowReference?: boolean
  addin: AddinLink
  /** The add-in's pipe while it is open. There is none on macOS. */
  signal: PipeServer | null
  /** The client is quitting and the add-in no longer keeps it in the background. */
  willQuitApp: boolean
  readonly startupTime: number
  appReadyTime: number
  appShowTime: number
  /** Messages from the command line (macOS), for the add-in link. */
  readonly addinQueue: FromMacAddin[]
  /** Folder of logs and crash dumps, with a trailing separator. */
  logFilePath: string | null
  /** The main window's page has reported ready, or the wait for it has timed out. */
  isReady: boolean
  /** Add-in messages from before `isReady`. */
  readonly addinMsgQueue: FromAddin[]
  /** A window has been made click-through. */
  isPenetrate: boolean
  /** The input hook's listeners have been added. */
  addiohook: boolean
  systemEventHook?: SystemEventHook
  /** Set by the add-in link on macOS. */
  macAddin?: MacAddinLink
  /** The companion's commands were open when it was folded; they open with it again. */
  visibleInstruction: boolean
}

/** Set once, by the first lines of the main process. */
export let lumo: Lumo

export function createLumo(known: Pick<Lumo, 'from' | 'store' | 'main' | 'addinQueue'>): Lumo {
  lumo = {
    ...known,
    windows: {},
    addin: AddinLink.NONE,
    willQuitApp: false,
    startupTime: Date.now(),
    appReadyTime: 0,
    appShowTime: 0,
    logFilePath: null,
    isReady: false,
    addinMsgQueue: [],
    isPenetrate: false,
    addiohook: false,
    signal: null,
    visibleInstruction: false,
  }
  return lumo
}
