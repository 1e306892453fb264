/**
 * Every message between a page and the main process, declared once in its area's file. The bridge in the page
 * and the handlers in the main process are both checked against these tables.
 */
import type { Merged } from '../merged'
import type { Platform } from '../platform'

/** Each area exports `Channels` with any of `sends`, `calls` and `notices`. */
type Areas =
  | import('./ai-assistant').Channels
  | import('./ai-problems').Channels
  | import('./authoring').Channels
  | import('./addin-pictures').Channels
  | import('./companion').Channels
  | import('./courseware').Channels
  | import('./danmu-window').Channels
  | import('./devices').Channels
  | import('./director').Channels
  | import('./director-recorder').Channels
  | import('./home-window').Channels
  | import('./input-hook').Channels
  | import('./lesson-window').Channels
  | import('./live-push').Channels
  | import('./live-windows').Channels
  | import('./logs').Channels
  | import('./meeting').Channels
  | import('./permissions').Channels
  | import('./recording').Channels
  | import('./screen-tools').Channels
  | import('./settings').Channels
  | import('./sign-in').Channels
  | import('./store').Channels
  | import('./system').Channels
  | import('./updates').Channels
  | import('./web-lesson').Channels
  | import('./window-layers').Channels

/** Page to main process, without an answer: the payload by channel. */
export type Sends = Merged<Extract<Areas, { sends: object }>['sends']>

/**
 * Page to main process, with an answer. Each call takes one argument at most. Failures that the user can fix are
 * part of the answer.
 */
export type Calls = Merged<Extract<Areas, { calls: object }>['calls']>

/** Main process to page: the payload by channel. */
export type Notices = Merged<Extract<Areas, { notices: object }>['notices']>

/** The arguments after a channel's name: none if it has no payload. */
export type PayloadOf<T> = [T] extends [void] ? [] : undefined extends T ? [payload?: T] : [payload: T]

/** What the preload gives every page of ours as `window.bridge`. */
export interface Bridge {
  readonly platform: Platform
  send<C extends keyof Sends>(channel: C, ...payload: PayloadOf<Sends[C]>): void
  invoke<C extends keyof Calls>(channel: C, ...args: Parameters<Calls[C]>): Promise<ReturnType<Calls[C]>>
  /** Listens until the returned function is called. */
  on<N extends keyof Notices>(channel: N, listener: (notice: Notices[N]) => void): () => void
  /** Frees the memory that the browser keeps for pictures and code of pages that are gone. */
  clearCache(): void
}
