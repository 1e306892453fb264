/**
 * Every message between a page and the main process, declared once. The bridge in the page and the
 * handlers in the main process are both checked against these tables, so a new channel is one line here,
 * a handler in src/main/channels and a call in the page.
 */
import type { Platform } from './platform'

/** A page tells the main process something and goes on. */
export interface Sends {
  /** The main window's page can be used. */
  'main-renderer-ready': void
  /** The page wants the shared store: its state now, then every change. */
  'store-join': void
  'store-dispatch': StoreMessage
  /** A line of a page's console for the log file that all windows share. Secrets are masked already. */
  'renderer-log': { level: 'info' | 'error'; text: string }
}

/** A page asks, the main process answers. Failures a user can mend are part of the answer. */
export interface Calls {
  'get-log-path': () => string | null
}

/** The main process tells a page something. */
export interface Notices {
  'main-params': { logFilePath: string | null }
  'refresh-index': void
  /** Once the whole state, then every change in the order in which the main process made them. */
  store: { state: unknown } | StoreMessage
}

/** A change of the shared store by the name of its mutation; `src/store` knows the payload. */
export interface StoreMessage {
  type: string
  payload?: unknown
}

type Payload<T> = [T] extends [void] ? [] : undefined extends T ? [payload?: T] : [payload: T]

/** What the preload gives every page of ours as `window.bridge`. */
export interface Bridge {
  readonly platform: Platform
  send<C extends keyof Sends>(channel: C, ...payload: Payload<Sends[C]>): void
  invoke<C extends keyof Calls>(channel: C, ...args: Parameters<Calls[C]>): Promise<ReturnType<Calls[C]>>
  /** Listens until the returned function is called. */
  on<N extends keyof Notices>(channel: N, listener: (notice: Notices[N]) => void): () => void
}
