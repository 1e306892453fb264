import type { BrowserWindowConstructorOptions, Rectangle } from 'electron'
import { giveFocus, type Computer } from './computer'
import { PlayedWindow, type Level } from './window'

/** How long the system takes for its animations, and to notice what can be seen. */
const fullScreenTime = 700
const dockTime = 300
const occlusionTime = 50

const heights: Record<Level, number> = {
  ...{ normal: 0, floating: 3, 'torn-off-menu': 3, 'modal-panel': 8 },
  ...{ 'main-menu': 24, status: 25, 'pop-up-menu': 101, 'screen-saver': 1000 },
  dock: 20,
}

/** A window as macOS and Electron treat it there. */
export class MacWindow extends PlayedWindow {
  private level: Level = 'normal'
  private levelBeforeDock: Level = 'normal'
  private fullScreen = false
  /** On its way into full screen or out of it. */
  private animated = false
  /** Calls of `setFullScreen` and `close` that wait for the animation's end. */
  private readonly waiting: (() => void)[] = []
  private beforeFullScreen?: Rectangle
  private beforeSimple?: { bounds: Rectangle; level: Level }
  private zoomedFrom?: Rectangle
  private covered = false
  private wasSeen = false
  /** A window that was hidden in full screen has left its space behind, which is black. */
  leavesBlackScreen = false

  constructor(computer: Computer, options: BrowserWindowConstructorOptions = {}) {
    super(computer, options)
    this.start()
  }

  // ── Place and size

  /** Ignored in full screen and on the way there and back. A simple full screen returns to what is set meanwhile. */
  override setBounds(part: Partial<Rectangle>): void {
    if (this.fullScreen || this.animated) return
    const bounds = this.withinLimits({ ...this.bounds, ...part })
    if (this.beforeSimple) this.beforeSimple.bounds = bounds
    this.arrive(bounds)
  }

  private arrive(bounds: Rectangle): void {
    const { moved, resized } = this.place(bounds)
    if (resized) this.emit('resize')
    if (!moved) return
    this.emit('move')
    this.emit('moved')
  }

  override isResizable(): boolean {
    return this.resizable && !this.fullScreen
  }

  override setResizable(resizable: boolean): void {
    this.resizable = resizable
  }

  override isMaximized(): boolean {
    return this.zoomedFrom !== undefined
  }

  override maximize(): void {
    if (this.zoomedFrom) return
    const before = this.bounds
    this.setBounds(this.computer.screen.getDisplayMatching(before).workArea)
    this.zoomedFrom = before
    this.emit('maximize')
  }

  override unmaximize(): void {
    if (!this.zoomedFrom) return
    this.setBounds(this.zoomedFrom)
    this.zoomedFrom = undefined
    this.emit('unmaximize')
  }

  // ── Full screen

  override isFullScreen(): boolean {
    return this.fullScreen
  }

  /** An animation, with the event at its end. Further calls wait for it, in order. */
  override setFullScreen(flag: boolean): void {
    if (!this.fullScreenable) return
    if (this.animated) return void this.waiting.push(() => this.setFullScreen(flag))
    if (flag === this.fullScreen) return
    this.animated = true
    if (flag && this.beforeSimple) {
      // Electron ends the simple one and then waits for an animation that never begins.
      this.leaveSimpleFullScreen()
      return
    }
    this.computer.clock.setTimeout(() => this.isDestroyed() || this.endAnimation(flag), fullScreenTime)
  }

  private endAnimation(into: boolean): void {
    this.animated = false
    this.fullScreen = into
    if (into) this.beforeFullScreen = this.bounds
    const { bounds } = this.computer.screen.getDisplayMatching(this.bounds)
    this.arrive(into ? bounds : this.beforeFullScreen!)
    // A window that was hidden in full screen or on the way comes back.
    if (!this.shown) this.show()
    this.leavesBlackScreen = false
    this.emit(into ? 'enter-full-screen' : 'leave-full-screen')
    for (const action of this.waiting.splice(0)) if (!this.isDestroyed()) action()
  }

  override isSimpleFullScreen(): boolean {
    return this.beforeSimple !== undefined
  }

  /** At once, without a space of its own and without events. */
  override setSimpleFullScreen(flag: boolean): void {
    if (flag === this.isSimpleFullScreen()) return
    if (!flag) return this.leaveSimpleFullScreen()
    this.beforeSimple = { bounds: this.bounds, level: this.level }
    this.arrive(this.computer.screen.getDisplayMatching(this.bounds).bounds)
  }

  private leaveSimpleFullScreen(): void {
    const { bounds, level } = this.beforeSimple!
    this.beforeSimple = undefined
    this.level = level
    this.arrive(bounds)
  }

  protected override followHtmlFullScreen(flag: boolean): void {
    if (!flag || !this.beforeSimple) this.setFullScreen(flag)
  }

  // ── Shown, hidden, minimised

  override show(): void {
    if (this.minimized) this.restore()
    this.shown = true
    this.raise()
    giveFocus(this.computer, this)
    this.followSight()
  }

  /** Leaves a minimised window in the Dock. */
  override showInactive(): void {
    if (this.minimized) return
    this.shown = true
    this.raise()
    this.followSight()
  }

  override hide(): void {
    this.leavesBlackScreen = this.fullScreen && this.shown
    this.shown = false
    this.loseFocus()
    this.followSight()
  }

  /** Ignored in full screen, and for a hidden window. */
  override minimize(): void {
    if (this.fullScreen || this.animated || !this.isVisible()) return
    this.minimized = true
    this.levelBeforeDock = this.level
    this.level = 'normal'
    this.loseFocus()
    this.followSight()
    this.computer.clock.setTimeout(() => !this.isDestroyed() && this.emit('minimize'), dockTime)
  }

  /** Brings back the level from before minimising, and so undoes what was set meanwhile. */
  override restore(): void {
    if (!this.minimized) return
    this.minimized = false
    this.raise()
    giveFocus(this.computer, this)
    this.followSight()
    this.computer.clock.setTimeout(() => {
      if (this.isDestroyed() || this.minimized) return
      this.level = this.levelBeforeDock
      this.emit('restore')
    }, dockTime)
  }

  /** Another program covers it wholly, or no longer does. */
  cover(covered: boolean): void {
    this.covered = covered
    this.followSight()
  }

  override isSeen(): boolean {
    return this.isVisible() && !this.covered && !this.computer.isLocked
  }

  /** `show` and `hide` tell what can be seen, a moment later. */
  followSight(): void {
    this.computer.clock.setTimeout(() => {
      if (this.isDestroyed()) return
      const isSeen = this.isSeen()
      if (isSeen === this.wasSeen) return
      this.wasSeen = isSeen
      this.emit(isSeen ? 'show' : 'hide')
    }, occlusionTime)
  }

  // ── On top

  override isAlwaysOnTop(): boolean {
    return this.level !== 'normal'
  }

  override setAlwaysOnTop(onTop: boolean, level: Level = 'floating'): void {
    const before = this.isAlwaysOnTop()
    this.level = onTop ? level : 'normal'
    if (onTop !== before) this.emit('always-on-top-changed', {}, onTop)
  }

  override get layer(): number {
    return heights[this.level]
  }

  // ── The end

  /** Waits for the end of a full-screen animation. */
  override close(): void {
    if (this.animated) this.waiting.push(() => this.close())
    else super.close()
  }

  // ── What the user and the system do with it

  override startDrag(): void {}

  override drag(part: Partial<Rectangle>): void {
    this.arrive({ ...this.bounds, ...part })
  }

  override endDrag(isResized: boolean): void {
    if (isResized) this.emit('resized')
  }

  /** The system keeps a full-screen window as large as its display. */
  fillDisplay(): void {
    if (this.fullScreen) this.arrive(this.computer.screen.getDisplayMatching(this.bounds).bounds)
  }

  override moveAway({ x, y }: Rectangle): void {
    this.arrive({ ...this.bounds, x, y })
  }
}
