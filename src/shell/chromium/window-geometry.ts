import { isMac } from '@/shared/platform'
import type { BrowserWindow, BrowserWindowConstructorOptions, Rectangle } from 'electron'
import type { EventEmitter } from 'node:events'
import { Emitter } from './events'
import { HeadlessFrame } from './headless-frame'
import { runtime } from './runtime'
import { screen } from './screen'
import type { FrameListener, WindowFrame } from './window-frame'
import { X11Frame } from './x11-frame'

/** Debounce delay of the events that end a move or resize. */
const restTime = 100
/** How long macOS moves a window into full screen or out of it. */
const animationTime = 700

/** Where a window is and how large: its bounds, its limits, full screen and the maximized state. */
export abstract class WindowGeometry
  extends Emitter
  implements Partial<Omit<BrowserWindow, keyof EventEmitter | 'webContents'>>, FrameListener
{
  protected readonly frame: WindowFrame
  private bounds: Rectangle
  /** The bounds last reported to listeners. */
  private told: Rectangle
  /** Where to return to from full screen and from the maximized state. */
  private normal: Rectangle
  private spread: 'none' | 'maximized' | 'full-screen' = 'none'
  private simple = false
  /** While macOS moves the window into full screen or out of it; `next` is what follows. */
  private animation?: { next?: boolean }
  private minimum: [number, number]
  private readonly maximum: [number, number]
  private readonly allowed: { resize: boolean; move: boolean; maximize: boolean; fullScreen: boolean }
  private aspectRatio = 0
  private readonly hidesFullScreen: boolean
  private dragFrom?: { pointer: [number, number]; window: Rectangle }
  private readonly resting = new Map<string, NodeJS.Timeout>()

  constructor(options: BrowserWindowConstructorOptions) {
    super()
    const { width = 800, height = 600 } = options
    const { workArea } = screen.getPrimaryDisplay()
    const {
      x = workArea.x + Math.round((workArea.width - width) / 2),
      y = workArea.y + Math.round((workArea.height - height) / 2),
    } = options
    this.bounds = { ...workArea, width, height }
    this.bounds = this.told = this.normal = this.scaledByMove({ x, y, width, height })
    this.minimum = [options.minWidth ?? 0, options.minHeight ?? 0]
    this.maximum = [options.maxWidth ?? 0, options.maxHeight ?? 0]
    this.allowed = {
      resize: options.resizable ?? true,
      move: options.movable ?? true,
      maximize: options.maximizable ?? true,
      fullScreen: options.fullscreenable ?? true,
    }
    this.hidesFullScreen = options.transparent === true && !isMac()
    const { desktop } = runtime()
    const frameOptions = {
      decorated: options.frame !== false,
      focusable: options.focusable ?? true,
      icon: options.icon && String(options.icon),
    }
    this.frame = desktop ? new X11Frame(desktop, frameOptions, this) : new HeadlessFrame(this)
    this.place(this.bounds)
  }

  abstract isDestroyed(): boolean
  abstract isMinimized(): boolean
  abstract onFocus(focused: boolean): void
  abstract onMinimized(minimized: boolean): void
  abstract onCloseRequest(): void

  // ── Bounds

  getBounds(): Rectangle {
    return { ...this.bounds }
  }

  getContentBounds(): Rectangle {
    return this.frame.contentOf(this.bounds)
  }

  /** As in Electron on Windows, a minimised window ignores it for good. */
  setBounds(bounds: Partial<Rectangle>): void {
    if (!isMac() && this.isMinimized()) return
    const whole = this.scaledByMove({ ...this.bounds, ...bounds })
    this.place({
      x: Math.round(whole.x),
      y: Math.round(whole.y),
      width: this.withinLimits(whole.width, 0),
      height: this.withinLimits(whole.height, 1),
    })
  }

  /**
   * As in Electron on Windows: when a window is put on a display with another scale, the system scales the size that
   * it has just been given (electron#10862).
   */
  private scaledByMove(bounds: Rectangle): Rectangle {
    const scaleAt = (place: Rectangle) => screen.getDisplayMatching(place).scaleFactor
    const factor = isMac() ? 1 : scaleAt(bounds) / scaleAt(this.bounds)
    return { ...bounds, width: bounds.width * factor, height: bounds.height * factor }
  }

  getSize(): number[] {
    return [this.bounds.width, this.bounds.height]
  }

  setSize(width: number, height: number): void {
    this.setBounds({ width, height })
  }

  getPosition(): number[] {
    return [this.bounds.x, this.bounds.y]
  }

  setPosition(x: number, y: number): void {
    this.setBounds({ x, y })
  }

  center(): void {
    const { workArea } = screen.getDisplayMatching(this.bounds)
    const { width, height } = this.bounds
    this.setPosition(workArea.x + (workArea.width - width) / 2, workArea.y + (workArea.height - height) / 2)
  }

  private place(bounds: Rectangle): void {
    this.bounds = bounds
    this.frame.place(bounds, this.limits())
  }

  onBounds(bounds: Rectangle): void {
    if (this.isDestroyed()) return
    const before = this.told
    const isOurs = isSame(this.bounds, bounds)
    this.bounds = this.told = bounds
    if (before.width !== bounds.width || before.height !== bounds.height)
      this.tell('resize', 'resized', isOurs)
    if (before.x !== bounds.x || before.y !== bounds.y) this.tell('move', 'moved', isOurs && !isMac())
  }

  /** As in Electron, the second event is about what the user does, except for "moved" on macOS. */
  private tell(during: string, after: string, isOurs: boolean): void {
    this.emit(during)
    if (!isOurs) this.tellRested(after)
  }

  private tellRested(event: string): void {
    clearTimeout(this.resting.get(event))
    this.resting.set(
      event,
      setTimeout(() => this.emit(event), restTime),
    )
  }

  // ── Limits

  /** Like Electron, clamps the size to the minimum. */
  private withinLimits(length: number, side: 0 | 1): number {
    const maximum = this.maximum[side] || Infinity
    return Math.round(Math.max(Math.min(length, maximum), this.minimum[side], 1))
  }

  private limits() {
    const { width, height } = this.bounds
    const free: [number, number] = [0, 0]
    if (this.spread !== 'none') return { minimum: free, maximum: free }
    if (!this.allowed.resize) {
      const fixed: [number, number] = [width, height]
      return { minimum: fixed, maximum: fixed }
    }
    return { minimum: this.minimum, maximum: this.maximum, aspectRatio: this.aspectRatio }
  }

  setMinimumSize(width: number, height: number): void {
    this.minimum = [width, height]
    this.place(this.bounds)
  }

  /** For resizing by hand; 0 removes the lock. */
  setAspectRatio(ratio: number): void {
    this.aspectRatio = ratio
    this.place(this.bounds)
  }

  isResizable(): boolean {
    return this.allowed.resize
  }

  setResizable(resizable: boolean): void {
    this.allowed.resize = resizable
    this.place(this.bounds)
  }

  isMovable(): boolean {
    return this.allowed.move
  }

  setMovable(movable: boolean): void {
    this.allowed.move = movable
  }

  // ── Maximized and full screen

  isMaximized(): boolean {
    return this.spread === 'maximized'
  }

  maximize(): void {
    if (this.spread !== 'none') return
    this.spreadOver('maximized')
    this.emit('maximize')
  }

  unmaximize(): void {
    if (this.spread !== 'maximized') return
    this.spreadOver('none')
    this.emit('unmaximize')
  }

  /** As in Electron on Windows, a transparent window never says that it is in full screen. */
  isFullScreen(): boolean {
    return this.spread === 'full-screen' && !this.hidesFullScreen && !this.simple
  }

  protected get isAnimated(): boolean {
    return this.animation !== undefined
  }

  setFullScreen(fullScreen: boolean): void {
    if (isMac()) this.animate(fullScreen)
    else this.changeFullScreen(fullScreen)
  }

  /** As in Electron on macOS, a change during the animation of another one comes after it. */
  private animate(into: boolean): void {
    if (this.animation) return void (this.animation.next = into)
    if (into === this.isFullScreen()) return
    const animation: { next?: boolean } = (this.animation = {})
    setTimeout(() => {
      this.animation = undefined
      if (this.isDestroyed()) return
      this.changeFullScreen(into)
      if (animation.next !== undefined) this.animate(animation.next)
    }, animationTime)
  }

  protected changeFullScreen(fullScreen: boolean): void {
    if (fullScreen === (this.spread === 'full-screen') || (fullScreen && !this.allowed.fullScreen)) return
    // The window manager knows nothing of displays that are declared, and would take the whole screen.
    if (!screen.declared) this.frame.setFullScreen(fullScreen)
    this.spreadOver(fullScreen ? 'full-screen' : 'none')
    this.emit(fullScreen ? 'enter-full-screen' : 'leave-full-screen')
  }

  isSimpleFullScreen(): boolean {
    return this.simple
  }

  /** On macOS full screen without a space of its own. */
  setSimpleFullScreen(fullScreen: boolean): void {
    if (fullScreen !== this.simple) this.changeFullScreen(fullScreen)
    this.simple = fullScreen
  }

  private spreadOver(spread: typeof this.spread): void {
    if (this.spread === 'none') this.normal = this.bounds
    this.spread = spread
    const { bounds, workArea } = screen.getDisplayMatching(this.normal)
    this.place(spread === 'none' ? this.normal : spread === 'maximized' ? workArea : bounds)
  }

  // ── The title bar that a page draws

  drag(phase: 'start' | 'move' | 'end', x: number, y: number): void {
    if (phase === 'start' && this.allowed.move && this.spread === 'none') {
      this.dragFrom = { pointer: [x, y], window: this.bounds }
    }
    if (!this.dragFrom) return
    const { pointer, window } = this.dragFrom
    if (phase === 'end') {
      this.dragFrom = undefined
      this.tellRested('moved')
    }
    this.place({ ...this.bounds, x: window.x + x - pointer[0], y: window.y + y - pointer[1] })
  }

  toggleMaximize(): void {
    if (!this.allowed.maximize || !this.allowed.resize) return
    if (this.isMaximized()) this.unmaximize()
    else this.maximize()
  }

  protected stopResting(): void {
    for (const timer of this.resting.values()) clearTimeout(timer)
  }
}

const isSame = (a: Rectangle, b: Rectangle): boolean =>
  a.x === b.x && a.y === b.y && a.width === b.width && a.height === b.height
