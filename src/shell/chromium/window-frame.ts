import type { Rectangle } from 'electron'
import type { OpenedPage } from './browser'

/** Window events caused by the user, the window manager or the browser. */
export interface FrameListener {
  onBounds(bounds: Rectangle): void
  onFocus(focused: boolean): void
  onMinimized(minimized: boolean): void
  onCloseRequest(): void
}

/** How far a window can be resized by hand; 0 means no limit. */
export interface SizeLimits {
  minimum: [width: number, height: number]
  maximum: [width: number, height: number]
  aspectRatio?: number
}

export interface FrameOptions {
  decorated: boolean
  focusable: boolean
  /** An .ico file. */
  icon?: string
}

/** The native side of a window. Calls made before it exists are queued. */
export interface WindowFrame {
  attach(page: OpenedPage): void
  place(bounds: Rectangle, limits: SizeLimits): void
  /** The part of the window that is left for the page. */
  contentOf(bounds: Rectangle): Rectangle
  show(withFocus: boolean): void
  hide(): void
  focus(): void
  raise(): void
  minimize(): void
  restore(): void
  /** Above all windows of lower levels, full-screen ones too; 0 is an ordinary window. Always above its parent. */
  setLevel(level: number, parent?: WindowFrame): void
  setFullScreen(on: boolean): void
  setSkipTaskbar(skip: boolean): void
  setOnAllWorkspaces(on: boolean): void
  setClickThrough(on: boolean): void
  /** The native window id. */
  readonly handle: number
}
