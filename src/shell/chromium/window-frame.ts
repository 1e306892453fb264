import type { Rectangle } from 'electron'
import type { OpenedPage } from './browser'

/** What happens to a window from outside: the teacher, the window manager or the browser did it. */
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
}

export interface FrameOptions {
  decorated: boolean
  focusable: boolean
}

/** A window as the desktop sees it. What is asked before the window exists is done when it does. */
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
  setAbove(above: boolean): void
  /** Above even the focused full-screen window of another program. */
  setAboveFullScreen(above: boolean): void
  setFullScreen(on: boolean): void
  setSkipTaskbar(skip: boolean): void
  setOnAllWorkspaces(on: boolean): void
  setClickThrough(on: boolean): void
  /** The number by which other programs know the window. */
  readonly handle: number
}
