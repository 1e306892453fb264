import type { Rectangle } from 'electron'
import type { OpenedPage } from './browser'
import type { DevToolsSession } from './devtools'
import type { FrameListener, WindowFrame } from './window-frame'

/**
 * Without a display there is no desktop: the browser keeps the size of the page, and what a window manager
 * would do is remembered here.
 */
export class HeadlessFrame implements WindowFrame {
  private static focused?: HeadlessFrame
  private static lastHandle = 0
  readonly handle = ++HeadlessFrame.lastHandle
  private bounds?: Rectangle
  private page?: { session: DevToolsSession; windowId: number }

  constructor(private readonly listener: FrameListener) {}

  attach({ session }: OpenedPage): void {
    session.send('Browser.getWindowForTarget').then(
      ({ windowId }) => {
        this.page = { session, windowId }
        this.resizePage()
      },
      () => {}, // closed before it was open
    )
  }

  place(bounds: Rectangle): void {
    this.bounds = bounds
    this.resizePage()
    setImmediate(() => this.listener.onBounds(bounds))
  }

  private resizePage(): void {
    if (!this.page || !this.bounds) return
    const { width, height } = this.bounds
    const { session, windowId } = this.page
    // Not the place: the headless shell draws no page that lies further out than the page is wide or high.
    session.tell('Browser.setWindowBounds', { windowId, bounds: { width, height } })
  }

  contentOf = (bounds: Rectangle): Rectangle => bounds

  show(withFocus: boolean): void {
    if (withFocus) this.focus()
  }

  hide = (): void => this.blur()

  focus(): void {
    const before = HeadlessFrame.focused
    if (before === this) return
    HeadlessFrame.focused = this
    setImmediate(() => {
      before?.listener.onFocus(false)
      this.listener.onFocus(true)
    })
  }

  private blur(): void {
    if (HeadlessFrame.focused !== this) return
    HeadlessFrame.focused = undefined
    setImmediate(() => this.listener.onFocus(false))
  }

  minimize(): void {
    this.blur()
    setImmediate(() => this.listener.onMinimized(true))
  }

  restore(): void {
    setImmediate(() => this.listener.onMinimized(false))
  }

  raise(): void {}
  setLevel(): void {}
  setFullScreen(): void {}
  setSkipTaskbar(): void {}
  setOnAllWorkspaces(): void {}
  setClickThrough(): void {}
}
