import { isMac } from '@/shared/platform'
import type { BrowserWindow, BrowserWindowConstructorOptions } from 'electron'
import { askForPage } from './dialog'
import { shellEvents, preventable, retire } from './events'
import { runtime } from './runtime'
import { screen } from './screen'
import { ShellWebContents } from './web-contents'
import { WindowGeometry } from './window-geometry'

type Level = NonNullable<Parameters<BrowserWindow['setAlwaysOnTop']>[1]>

/** Always-on-top levels, from lowest to highest. */
const levels: Level[] = [
  'normal',
  'floating',
  'torn-off-menu',
  'modal-panel',
  'main-menu',
  'status',
  'pop-up-menu',
  'screen-saver',
]

/** In the order in which they were opened. */
export const openWindows = new Set<ShellBrowserWindow>()
let lastId = 0

const findWindow = (matches: (win: ShellBrowserWindow) => boolean): ShellBrowserWindow | null =>
  [...openWindows].find(matches) ?? null

export class ShellBrowserWindow extends WindowGeometry {
  static getAllWindows = () => [...openWindows]
  static fromWebContents = (contents: unknown) => findWindow(win => win.webContents === contents)
  static mayBeOnTop = true

  /** A dialog of the desktop itself opens below windows that are on top, which have to step aside for it. */
  static allowOnTop(allowed: boolean): void {
    ShellBrowserWindow.mayBeOnTop = allowed
    for (const win of openWindows) win.applyLevel()
  }

  readonly id = ++lastId
  readonly webContents: ShellWebContents
  private targetId?: string
  private visible = false
  private focused = false
  private minimized = false
  /** The window manager has yet to minimize the window, and what is to follow when it has. */
  private afterMinimizing?: 'stay' | 'restore'
  private level: Level = 'normal'
  private readonly title: string
  private readonly transparent: boolean
  private readonly parent?: ShellBrowserWindow
  private destroyed = false
  private pointer = { x: 0, y: 0 }
  private forwarding?: NodeJS.Timeout
  private pages = 0

  constructor(options: BrowserWindowConstructorOptions = {}) {
    super(options)
    this.webContents = new ShellWebContents(options.webPreferences ?? {}, this)
    this.title = options.title ?? ''
    this.transparent = options.transparent ?? false
    this.parent = findWindow(win => win.id === options.parent?.id) ?? undefined
    this.readyWhenPainted()
    this.webContents.on('did-navigate', () => this.pages++)
    this.webContents.on('unresponsive', () => this.emit('unresponsive'))
    this.webContents.on('responsive', () => this.emit('responsive'))
    openWindows.add(this)
    shellEvents.emit('browser-window-created', {}, this)

    if (this.parent) this.applyLevel()
    if (options.alwaysOnTop) this.setAlwaysOnTop(true)
    // As in Electron on Windows, one that can't have the focus has no entry either.
    if (options.skipTaskbar || options.focusable === false) this.setSkipTaskbar(true)
    if (options.fullscreen) this.changeFullScreen(true)
    if (options.show !== false) this.show()
    // Most callers load a URL in the same tick; the window then opens directly on it.
    setImmediate(() => this.destroyed || void this.open())
  }

  private async open(): Promise<void> {
    const { browser } = runtime()
    browser.allowsPopup = openerId =>
      findWindow(win => win.targetId === openerId)?.webContents.allowsPopup() ?? true
    const address = () => (this.destroyed ? undefined : this.webContents.addressToOpen())
    await browser.open({ transparent: this.transparent, address }, page => {
      if (this.destroyed) return browser.session.tell('Target.closeTarget', { targetId: page.targetId })
      this.targetId = page.targetId
      this.webContents.attach(page)
      this.frame.attach(page)
      void page.session.ended.then(() => this.onClosed())
    })
  }

  /** Emits 'ready-to-show' once: at the first paint, or after loading if the page paints nothing. */
  private readyWhenPainted(): void {
    let ready = false
    const tell = () => {
      if (ready || this.destroyed) return
      ready = true
      this.emit('ready-to-show')
    }
    this.webContents.once('first-paint', tell)
    this.webContents.once('did-finish-load', () => setTimeout(tell, 500))
  }

  loadURL(url: string): Promise<void> {
    return this.webContents.loadURL(url)
  }

  loadFile(...args: Parameters<BrowserWindow['loadFile']>): Promise<void> {
    return this.webContents.loadFile(...args)
  }

  // ── Visibility

  /** As in Electron, false for a minimised window. */
  isVisible(): boolean {
    return this.visible && !this.minimized
  }

  show(): void {
    this.appear(true)
  }

  showInactive(): void {
    this.appear(false)
  }

  /** As in Electron on Windows, it also restores the window, and each call is told. */
  private appear(withFocus: boolean): void {
    const isNews = !this.visible || !isMac()
    if (this.minimized) this.restore()
    this.visible = true
    this.frame.show(withFocus)
    if (isNews) this.emit('show')
  }

  hide(): void {
    if (!this.visible && isMac()) return
    // As on macOS, which brings it back.
    if (this.isAnimated) this.once('leave-full-screen', () => this.show())
    this.visible = false
    this.frame.hide()
    this.emit('hide')
  }

  isFocused(): boolean {
    return this.focused
  }

  focus(): void {
    if (this.visible) this.frame.focus()
  }

  onFocus(focused: boolean): void {
    if (focused === this.focused || this.destroyed) return
    this.focused = focused
    this.emit(focused ? 'focus' : 'blur')
    shellEvents.emit(focused ? 'browser-window-focus' : 'browser-window-blur', {}, this)
    if (focused) this.frame.raise() // above the others of its level
  }

  isMinimized(): boolean {
    return this.minimized
  }

  /** As in Electron on macOS, it has no effect in full screen and on the way there and back. */
  minimize(): void {
    if (isMac() && (this.isFullScreen() || this.isAnimated)) return
    if (this.visible && !this.minimized) this.afterMinimizing = 'stay'
    this.frame.minimize()
  }

  restore(): void {
    if (this.minimized) this.frame.restore()
    else if (this.afterMinimizing) this.afterMinimizing = 'restore'
    else if (this.isMaximized()) this.unmaximize()
  }

  onMinimized(minimized: boolean): void {
    if (minimized === this.minimized || this.destroyed) return
    this.minimized = minimized
    const restores = minimized && this.afterMinimizing === 'restore'
    this.afterMinimizing = undefined
    this.emit(minimized ? 'minimize' : 'restore')
    if (restores) this.restore()
  }

  /** No effect: frameless windows have no minimise button. */
  setMinimizable(): void {}

  // ── Stacking

  isAlwaysOnTop(): boolean {
    return this.level !== 'normal'
  }

  setAlwaysOnTop(onTop: boolean, level: Level = 'floating'): void {
    const before = this.isAlwaysOnTop()
    this.level = onTop ? level : 'normal'
    this.applyLevel()
    if (onTop !== before) this.emit('always-on-top-changed', {}, onTop)
    if (onTop) this.frame.raise()
  }

  getChildWindows(): ShellBrowserWindow[] {
    return [...openWindows].filter(win => win.parent === this)
  }

  /** The index in `levels` at which the window is stacked. A child is never below its parent. */
  private rank(): number {
    if (!ShellBrowserWindow.mayBeOnTop) return 0
    return Math.max(levels.indexOf(this.level), this.parent?.rank() ?? 0)
  }

  private applyLevel(): void {
    this.frame.setLevel(this.rank(), this.parent?.frame)
    for (const child of this.getChildWindows()) child.applyLevel()
  }

  moveTop(): void {
    this.frame.raise()
  }

  setSkipTaskbar(skip: boolean): void {
    this.frame.setSkipTaskbar(skip)
  }

  setVisibleOnAllWorkspaces(visible: boolean): void {
    this.frame.setOnAllWorkspaces(visible)
  }

  setIgnoreMouseEvents(ignore: boolean, { forward = false } = {}): void {
    this.frame.setClickThrough(ignore)
    if (!ignore || !forward) {
      clearInterval(this.forwarding)
      this.forwarding = undefined
    } else if (!this.forwarding) {
      // Until now the page has heard of moves by itself. The mouse may well return to where it was forwarded last.
      this.pointer = screen.getCursorScreenPoint()
      this.forwarding = setInterval(() => this.forwardPointer(), 50)
    }
  }

  private forwardPointer(): void {
    const { x, y } = screen.getCursorScreenPoint()
    // As in Electron on Windows, a page that has been loaded again hears of no moves (electron#49982).
    if ((this.pages > 1 && !isMac()) || (x === this.pointer.x && y === this.pointer.y)) return
    this.pointer = { x, y }
    const bounds = this.getContentBounds()
    this.webContents.showPointer(x - bounds.x, y - bounds.y)
  }

  getTitle(): string {
    return this.title
  }

  getNativeWindowHandle(): Buffer {
    const handle = Buffer.alloc(8)
    handle.writeUInt32LE(this.frame.handle)
    return handle
  }

  getMediaSourceId(): string {
    return `window:${this.frame.handle}:0`
  }

  /** No effect: X cannot leave a window out of a screen capture. */
  setContentProtection(): void {}

  // ── Closing

  isDestroyed(): boolean {
    return this.destroyed
  }

  close(): void {
    if (this.mayClose()) this.destroy()
  }

  onCloseRequest(): void {
    if (!this.destroyed) this.close()
  }

  ask(type: string, message: string): Promise<boolean> {
    return askForPage(this, type, message)
  }

  mayClose(): boolean {
    const event = preventable()
    this.emit('close', event)
    if (event.defaultPrevented) shellEvents.emit('close-prevented')
    return !event.defaultPrevented
  }

  destroy(): void {
    if (this.targetId) runtime().browser.session.tell('Target.closeTarget', { targetId: this.targetId })
    this.onClosed()
  }

  private onClosed(): void {
    if (this.destroyed) return
    this.destroyed = true
    for (const child of this.getChildWindows()) child.destroy()
    this.stopResting()
    clearInterval(this.forwarding)
    this.frame.hide() // at once; the page may take its time
    openWindows.delete(this)
    this.webContents.onDestroyed()
    this.emit('closed')
    retire(this)
    retire(this.webContents)
    if (openWindows.size === 0) shellEvents.emit('all-windows-closed')
  }
}
