import type { WebPreferences } from 'electron'
import type { PlayedApp } from './app'
import type { Clock } from './clock'
import type { PlayedIpcMain } from './ipc-main'
import type { PlayedScreen } from './screen'
import type { PlayedWindow } from './window'

/** What a page can do to the main process. */
export interface PageHost {
  readonly url: string
  readonly windowId: number
  readonly preferences: WebPreferences
  send(channel: string, ...args: unknown[]): void
  invoke(channel: string, ...args: unknown[]): Promise<unknown>
}

/** What a page is to the main process. */
export interface Page {
  /** Where its own routes have led. */
  readonly url?: string
  receive(channel: string, ...args: unknown[]): void
  /** The page's own `beforeunload`: whether the window may close. */
  mayClose?(): boolean | Promise<boolean>
  /** The page has gone: closed, loaded again, or crashed. */
  end?(): void
}

export type OpenPage = (host: PageHost) => Page | undefined

/** One running program with its windows, and the system's state that they share. */
export interface Computer {
  readonly system: 'win32' | 'darwin'
  readonly clock: Clock
  readonly openPage: OpenPage
  readonly screen: PlayedScreen
  readonly app: PlayedApp
  readonly ipcMain: PlayedIpcMain
  /** In the order in which they were opened. */
  readonly windows: PlayedWindow[]
  /** From the lowest to the one that was activated or set on top last. */
  readonly stack: PlayedWindow[]
  lastWindowId: number
  focused: PlayedWindow | undefined
  /** On Windows: a program with administrator rights has the focus. */
  isBehindAdministrator: boolean
  isLocked: boolean
}

/** As in Electron, `focus` and `blur` come a turn later than all other events. */
export function giveFocus(computer: Computer, win: PlayedWindow | undefined): void {
  const before = computer.focused
  if (before === win) return
  computer.focused = win
  computer.isBehindAdministrator = false
  const tell = (each: PlayedWindow | undefined, event: 'focus' | 'blur') => {
    if (!each) return
    computer.clock.setImmediate(() => {
      if (each.isDestroyed()) return
      each.emit(event)
      computer.app.emit(`browser-window-${event}`, {}, each)
    })
  }
  tell(before, 'blur')
  tell(win, 'focus')
}
