import { Emitter, preventable, retire } from '@/shell/chromium/events'
import type { BrowserWindow, BrowserWindowConstructorOptions, Rectangle } from 'electron'
import { giveFocus, type Computer } from './computer'
import { PlayedWebContents } from './web-contents'

export type Level = NonNullable<Parameters<BrowserWindow['setAlwaysOnTop']>[1]>
type Size = [width: number, height: number]

const unlimited: Size = [Infinity, Infinity]

/** What windows have in common on both systems. The two subclasses hold what each system does in its own way. */
export abstract class PlayedWindow extends Emitter {
  readonly id: number
  readonly webContents: PlayedWebContents
  protected bounds: Rectangle
  protected limits: { minimum: Size; maximum: Size }
  /** Not hidden. It may still be minimised. */
  protected shown = false
  protected minimized = false
  protected readonly seeThrough: boolean
  protected resizable: boolean
  private movable: boolean
  private minimizable: boolean
  protected readonly fullScreenable: boolean
  protected mouse = { ignored: false, forwarded: false }
  private destroyed = false

  constructor(
    protected readonly computer: Computer,
    protected readonly options: BrowserWindowConstructorOptions = {},
  ) {
    super()
    this.id = ++computer.lastWindowId
    const { width = 800, height = 600 } = options
    const { workArea } = computer.screen.getPrimaryDisplay()
    const x = options.x ?? Math.round(workArea.x + (workArea.width - width) / 2)
    const y = options.y ?? Math.round(workArea.y + (workArea.height - height) / 2)
    this.bounds = { x, y, width, height }
    this.limits = {
      minimum: [options.minWidth ?? 0, options.minHeight ?? 0],
      maximum: [options.maxWidth ?? Infinity, options.maxHeight ?? Infinity],
    }
    this.seeThrough = options.transparent ?? false
    this.resizable = options.resizable ?? true
    this.movable = options.movable ?? true
    this.minimizable = options.minimizable ?? true
    this.fullScreenable = options.fullscreenable ?? true
    this.webContents = new PlayedWebContents(computer, this, options.webPreferences ?? {})
    computer.windows.push(this)
    computer.stack.push(this)
    computer.app.emit('browser-window-created', {}, this)
  }

  /** Each subclass calls it once it is complete. */
  protected start(): void {
    if (this.options.alwaysOnTop) this.setAlwaysOnTop(true)
    if (this.options.show !== false) this.show()
  }

  loadURL(url: string): Promise<void> {
    return this.webContents.loadURL(url)
  }

  // ── Place and size

  /** Of a minimised window the place to which it will return. */
  getBounds(): Rectangle {
    return { ...this.bounds }
  }

  getContentBounds(): Rectangle {
    return this.getBounds()
  }

  getNormalBounds(): Rectangle {
    return this.getBounds()
  }

  getSize(): number[] {
    return [this.bounds.width, this.bounds.height]
  }

  getPosition(): number[] {
    return [this.bounds.x, this.bounds.y]
  }

  abstract setBounds(bounds: Partial<Rectangle>): void

  setSize(width: number, height: number): void {
    this.setBounds({ width, height })
  }

  setPosition(x: number, y: number): void {
    this.setBounds({ x, y })
  }

  center(): void {
    const { workArea } = this.computer.screen.getDisplayMatching(this.bounds)
    const { width, height } = this.bounds
    const x = Math.round(workArea.x + (workArea.width - width) / 2)
    this.setBounds({ x, y: Math.round(workArea.y + (workArea.height - height) / 2) })
  }

  protected withinLimits(bounds: Rectangle): Rectangle {
    const { minimum, maximum } = this.limits
    const limit = (length: number, side: 0 | 1) =>
      Math.round(Math.max(Math.min(length, maximum[side]), minimum[side], 0))
    const { width, height } = bounds
    return {
      ...{ x: Math.round(bounds.x), y: Math.round(bounds.y) },
      ...{ width: limit(width, 0), height: limit(height, 1) },
    }
  }

  /** Takes the bounds as they are. Returns what has changed. */
  protected place(bounds: Rectangle): { moved: boolean; resized: boolean } {
    const before = this.bounds
    this.bounds = { ...bounds }
    return {
      moved: before.x !== bounds.x || before.y !== bounds.y,
      resized: before.width !== bounds.width || before.height !== bounds.height,
    }
  }

  setMinimumSize(width: number, height: number): void {
    this.limits.minimum = [width, height]
  }

  getMinimumSize(): number[] {
    return [...this.limits.minimum]
  }

  setMaximumSize(width: number, height: number): void {
    this.limits.maximum = width || height ? [width, height] : unlimited
  }

  setAspectRatio(): void {}

  isResizable(): boolean {
    return this.resizable
  }

  abstract setResizable(resizable: boolean): void

  isMovable(): boolean {
    return this.movable
  }

  setMovable(movable: boolean): void {
    this.movable = movable
  }

  isMinimizable(): boolean {
    return this.minimizable
  }

  setMinimizable(minimizable: boolean): void {
    this.minimizable = minimizable
  }

  abstract isMaximized(): boolean
  abstract maximize(): void
  abstract unmaximize(): void
  abstract isFullScreen(): boolean
  abstract setFullScreen(flag: boolean): void
  abstract isSimpleFullScreen(): boolean
  abstract setSimpleFullScreen(flag: boolean): void

  /** A video of the page fills the screen, or no longer does. */
  setHtmlFullScreen(flag: boolean): void {
    if (!this.options.webPreferences?.disableHtmlFullscreenWindowResize) this.followHtmlFullScreen(flag)
    this.emit(flag ? 'enter-html-full-screen' : 'leave-html-full-screen')
  }

  protected followHtmlFullScreen(flag: boolean): void {
    this.setFullScreen(flag)
  }

  // ── Shown, hidden, minimised

  /** False for a minimised window on both systems (electron#38242). */
  isVisible(): boolean {
    return this.shown && !this.minimized
  }

  /** Whether its page counts as visible. */
  isSeen(): boolean {
    return this.isVisible()
  }

  isMinimized(): boolean {
    return this.minimized
  }

  abstract show(): void
  abstract showInactive(): void
  abstract hide(): void
  abstract minimize(): void
  abstract restore(): void

  isFocused(): boolean {
    return this.computer.focused === this
  }

  /** Does nothing for a hidden or minimised window. */
  focus(): void {
    if (!this.isVisible()) return
    this.raise()
    giveFocus(this.computer, this)
  }

  blur(): void {
    this.loseFocus()
  }

  protected loseFocus(): void {
    if (this.isFocused()) giveFocus(this.computer, undefined)
  }

  // ── On top, and clicks

  abstract isAlwaysOnTop(): boolean
  abstract setAlwaysOnTop(onTop: boolean, level?: Level): void
  /** For the order of windows: a higher one is always above a lower one. */
  abstract get layer(): number

  moveTop(): void {
    this.raise()
  }

  protected raise(): void {
    const { stack } = this.computer
    stack.splice(stack.indexOf(this), 1)
    stack.push(this)
  }

  setIgnoreMouseEvents(ignored: boolean, { forward = false } = {}): void {
    this.mouse = { ignored, forwarded: ignored && forward }
  }

  /** Whether a click on the window reaches its page. Otherwise it goes to whatever is below. */
  takesClicks(): boolean {
    return this.isVisible() && !this.mouse.ignored
  }

  /** Whether the page hears that the mouse moves over it. */
  getsMouseMoves(): boolean {
    return this.isVisible() && (!this.mouse.ignored || this.mouse.forwarded)
  }

  setVisibleOnAllWorkspaces(): void {}
  setSkipTaskbar(): void {}
  setContentProtection(): void {}

  getNativeWindowHandle(): Buffer {
    const handle = Buffer.alloc(8)
    handle.writeUInt32LE(this.id)
    return handle
  }

  getMediaSourceId(): string {
    return `window:${this.id}:0`
  }

  getTitle(): string {
    return this.options.title ?? ''
  }

  // ── The end

  isDestroyed(): boolean {
    return this.destroyed
  }

  /** First `close`, then the page's own `beforeunload`, then `closed`. */
  close(): void {
    const event = preventable()
    this.emit('close', event)
    const { app } = this.computer
    if (event.defaultPrevented) return app.onCloseRefused()
    if (this.destroyed) return
    void this.webContents.mayClose().then(isAllowed => {
      if (!isAllowed) return app.onCloseRefused()
      this.computer.clock.setImmediate(() => this.destroyed || this.destroy())
    })
  }

  /** Sends only `closed`. */
  destroy(): void {
    const { windows, stack, app } = this.computer
    this.loseFocus()
    this.destroyed = true
    windows.splice(windows.indexOf(this), 1)
    stack.splice(stack.indexOf(this), 1)
    this.webContents.endPage()
    this.webContents.emit('destroyed')
    this.emit('closed')
    retire(this)
    retire(this.webContents)
    if (windows.length === 0) app.onAllClosed()
  }

  // ── What the user and the system do with it

  abstract startDrag(): void
  abstract drag(bounds: Partial<Rectangle>): void
  abstract endDrag(isResized: boolean): void
  /** The system takes it to this display, because its own has gone. */
  abstract moveAway(to: Rectangle): void
}
