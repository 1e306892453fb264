import type { BrowserWindowConstructorOptions, Rectangle } from 'electron'
import { giveFocus, type Computer } from './computer'
import { PlayedWindow, type Level } from './window'

const levelsAboveTaskBar: Level[] = ['pop-up-menu', 'screen-saver']

/** A window as Windows and Electron treat it there. */
export class WindowsWindow extends PlayedWindow {
  /** Electron takes `restore` from it, so that event doesn't come if the state has changed while minimised. */
  private lastState: 'normal' | 'minimized' | 'full-screen' = 'normal'
  /** What leaving full screen and the maximised state return to. Both write it, and nothing else does. */
  private kept: Rectangle = { x: 0, y: 0, width: 0, height: 0 }
  private maximized = false
  private fullScreen = false
  private limitsBeforeLock?: typeof this.limits
  private level: Level = 'normal'
  private dragged?: Partial<Rectangle>

  constructor(computer: Computer, options: BrowserWindowConstructorOptions = {}) {
    super(computer, options)
    // A new window is measured in the primary display's scale.
    this.bounds = this.scaledByMove(this.bounds, computer.screen.getPrimaryDisplay().bounds)
    if (!this.resizable) this.lock(this.limits)
    this.start()
  }

  // ── Place and size

  /** A minimised window ignores it for good, and comes back with its old bounds (electron#9559). */
  override setBounds(part: Partial<Rectangle>): void {
    if (this.minimized) return
    // What is set during the user's drag is done again at its end.
    if (this.dragged) this.dragged = { ...this.dragged, ...part }
    const wanted = { ...this.bounds, ...part }
    // So a window that is not resizable never refuses.
    if (!this.resizable) this.limits = fixedTo(wanted)
    this.arrive(this.scaledByMove(this.withinLimits(wanted), this.bounds))
  }

  /** The size that was just given is scaled if the window comes to a display with another scale (electron#10862). */
  private scaledByMove(bounds: Rectangle, before: Rectangle): Rectangle {
    const scaleAt = (place: Rectangle) => this.computer.screen.getDisplayMatching(place).scaleFactor
    const factor = scaleAt(bounds) / scaleAt(before)
    const { width, height } = bounds
    return { ...bounds, width: Math.round(width * factor), height: Math.round(height * factor) }
  }

  /** `move` and `resize` come inside the call. */
  private arrive(bounds: Rectangle): void {
    const { moved, resized } = this.place(bounds)
    if (resized) this.emit('resize')
    if (moved) this.emit('move')
  }

  /** Unlocking brings back the limits from before. */
  override setResizable(resizable: boolean): void {
    if (resizable === this.resizable) return
    this.resizable = resizable
    if (!resizable) this.lock(this.limits)
    else if (this.limitsBeforeLock) this.limits = this.limitsBeforeLock
  }

  private lock(before: typeof this.limits): void {
    this.limitsBeforeLock = before
    this.limits = fixedTo(this.bounds)
  }

  /** A see-through window that fills the work area exactly counts as maximised. */
  override isMaximized(): boolean {
    if (!this.seeThrough) return this.maximized
    const { workArea } = this.computer.screen.getDisplayMatching(this.bounds)
    return !this.minimized && isSame(workArea, this.bounds)
  }

  override maximize(): void {
    if (this.isMaximized()) return
    this.kept = this.bounds
    this.maximized = true
    this.setBounds(this.computer.screen.getDisplayMatching(this.bounds).workArea)
    this.emit('maximize')
  }

  override unmaximize(): void {
    if (!this.isMaximized()) return
    this.maximized = false
    this.setBounds(this.kept)
    this.emit('unmaximize')
  }

  // ── Full screen

  /** Always false for a see-through window. */
  override isFullScreen(): boolean {
    return this.fullScreen && !this.seeThrough
  }

  /**
   * At once; the event comes before the new bounds. A see-through window doesn't know whether it is in full screen, so
   * entering twice loses the bounds to return to, and leaving without having entered moves it to the kept ones.
   */
  override setFullScreen(flag: boolean): void {
    if (!this.fullScreenable || (!this.seeThrough && flag === this.fullScreen)) return
    this.fullScreen = flag
    this.lastState = flag ? 'full-screen' : 'normal'
    this.emit(flag ? 'enter-full-screen' : 'leave-full-screen')
    if (!flag) return this.setBounds(this.kept)
    this.kept = this.bounds
    const { screen } = this.computer
    // Not the display that shows most of it.
    const atCorner = screen.getDisplayNearestPoint(this.bounds)
    this.setBounds((this.seeThrough ? atCorner : screen.getDisplayMatching(this.bounds)).bounds)
  }

  override isSimpleFullScreen(): boolean {
    return this.isFullScreen()
  }

  override setSimpleFullScreen(flag: boolean): void {
    this.setFullScreen(flag)
  }

  // ── Shown, hidden, minimised

  override show(): void {
    this.appear(true)
  }

  override showInactive(): void {
    this.appear(false)
  }

  /** `show` comes inside each call, also if nothing changes. A minimised window is restored first. */
  private appear(withFocus: boolean): void {
    if (this.minimized) this.unminimize()
    this.shown = true
    this.emit('show')
    this.raise()
    if (withFocus) giveFocus(this.computer, this)
  }

  override hide(): void {
    this.shown = false
    this.loseFocus()
    this.emit('hide')
  }

  /** Puts a hidden window into the task bar, without `show`. */
  override minimize(): void {
    if (this.minimized && this.shown) return
    this.shown = true
    const isNew = !this.minimized
    this.minimized = true
    this.lastState = 'minimized'
    this.loseFocus()
    if (isNew) this.emit('minimize')
  }

  /** Shows a hidden window too, without `show`. */
  override restore(): void {
    if (this.isMaximized()) {
      this.maximized = false
      this.setBounds(this.kept)
      this.emit('restore')
      return
    }
    if (this.minimized) this.unminimize()
    this.shown = true
    this.raise()
    giveFocus(this.computer, this)
  }

  /** With the bounds from before, also if the display is smaller by now. */
  private unminimize(): void {
    this.minimized = false
    const isTold = this.lastState === 'minimized'
    this.lastState = 'normal'
    if (isTold) this.emit('restore')
  }

  // ── On top, and clicks

  override isAlwaysOnTop(): boolean {
    return this.level !== 'normal'
  }

  /** All names mean one level. Whoever was set or activated last is on top. */
  override setAlwaysOnTop(onTop: boolean, level: Level = 'floating'): void {
    const before = this.isAlwaysOnTop()
    this.level = onTop ? level : 'normal'
    this.raise()
    if (onTop !== before) this.emit('always-on-top-changed', {}, onTop)
  }

  override get layer(): number {
    return this.isAlwaysOnTop() ? 1 : 0
  }

  /** The lower levels lie below the task bar. */
  isAboveTaskBar(): boolean {
    return levelsAboveTaskBar.includes(this.level)
  }

  /**
   * Electron forwards moves from the first page's native window, which another page doesn't have (electron#49982), and
   * hears of none while a program with administrator rights is in front.
   */
  override getsMouseMoves(): boolean {
    const isFirstPage = this.webContents.loads < 2 && !this.webContents.hasCrashed
    const areForwarded = isFirstPage && !this.computer.isBehindAdministrator
    return super.getsMouseMoves() && (!this.mouse.ignored || areForwarded)
  }

  // ── What the user and the system do with it

  override startDrag(): void {
    this.dragged = {}
  }

  override drag(part: Partial<Rectangle>): void {
    this.arrive({ ...this.bounds, ...part })
  }

  /** `moved` and `resized` come only after a drag. */
  override endDrag(isResized: boolean): void {
    const setMeanwhile = this.dragged
    this.dragged = undefined
    if (setMeanwhile && Object.keys(setMeanwhile).length > 0) this.setBounds(setMeanwhile)
    this.emit(isResized ? 'resized' : 'moved')
  }

  /** A minimised window keeps its size too, so it may be too large for the display to which it returns. */
  override moveAway({ x, y }: Rectangle): void {
    this.arrive({ ...this.bounds, x, y })
  }
}

const fixedTo = ({ width, height }: Rectangle) => ({
  minimum: [width, height] as [number, number],
  maximum: [width, height] as [number, number],
})

const isSame = (a: Rectangle, b: Rectangle) =>
  a.x === b.x && a.y === b.y && a.width === b.width && a.height === b.height
