import type { Rectangle } from 'electron'
import type { XEvent } from 'x11'
import type { OpenedPage } from './browser'
import { scaled, type AtomName, type Desktop } from './desktop'
import type { FrameListener, FrameOptions, SizeLimits, WindowFrame } from './window-frame'
import { WindowHolder } from './window-holder'
import { readIcon } from './window-icon'
import type { StackedWindow } from './window-stack'

type StateName = Extract<AtomName, `_NET_WM_STATE_${string}`>

/** Overlays are raised by turning always-on-top off and on again, and should not vanish for that. */
export const loweringDelay = 500

export class X11Frame implements WindowFrame, StackedWindow {
  private wid = 0
  private isHeld = false
  /** Actions wait here until the window exists. */
  private readonly queued: (() => void)[] = []
  private readonly states = new Set<StateName>()
  private wanted: Rectangle = { x: 0, y: 0, width: 0, height: 0 }
  private limits: SizeLimits = { minimum: [0, 0], maximum: [0, 0] }
  private placings = 0
  private mapped = false
  isMinimized = false
  /** From the task bar, since it was shown last. */
  private hasReturned = false
  private clickThrough = false
  private fullScreen = false
  private lowering?: NodeJS.Timeout
  level = 0
  parent?: StackedWindow
  /** The window manager's border in device pixels: left, right, top, bottom. */
  private border = [0, 0, 0, 0]

  constructor(
    private readonly desktop: Desktop,
    private readonly options: FrameOptions,
    private readonly listener: FrameListener,
  ) {}

  get handle(): number {
    return this.wid
  }

  get isListed(): boolean {
    return !this.states.has('_NET_WM_STATE_SKIP_TASKBAR')
  }

  attach({ wid, session, transparency }: OpenedPage): void {
    void wid?.then(async own => {
      const onEvent = (event: XEvent) => void this.onEvent(event)
      if (transparency === 'alpha') {
        const holder = await WindowHolder.around(this.desktop, own, session).catch(() => {})
        if (!holder) return // closed meanwhile
        this.isHeld = true
        holder.watch(onEvent)
        this.adopt(holder.wid)
      } else {
        this.desktop.client.ReparentWindow(own, this.desktop.root, 0, 0)
        this.desktop.watch(own, onEvent)
        this.adopt(own)
      }
    })
  }

  private adopt(wid: number): void {
    this.wid = wid
    const { desktop } = this
    desktop.stack.remove(this) // until it is shown
    if (!this.options.decorated) desktop.write(wid, '_MOTIF_WM_HINTS', '_MOTIF_WM_HINTS', [2, 0, 0, 0, 0])
    // Without a type, one that is transient for another counts as its dialog, without an entry in the task bar. GNOME
    // gives the focus to the ordinary window of a program that was clicked last, also if it refuses.
    const { _NET_WM_WINDOW_TYPE_NORMAL: normal, _NET_WM_WINDOW_TYPE_UTILITY: utility } = desktop.atoms
    desktop.write(wid, '_NET_WM_WINDOW_TYPE', 'ATOM', [this.options.focusable ? normal : utility])
    const { icon } = this.options
    if (icon?.endsWith('.ico')) desktop.write(wid, '_NET_WM_ICON', 'CARDINAL', readIcon(icon))
    for (const action of this.queued.splice(0)) action()
  }

  private whenReady(action: () => void): void {
    if (this.wid) action()
    else this.queued.push(action)
  }

  place(bounds: Rectangle, limits: SizeLimits): void {
    const isNew = bounds !== this.wanted
    this.wanted = bounds
    this.limits = limits
    // First, for on leaving full screen the window manager gives the window the size that it remembers.
    this.updateFullScreen()
    if (isNew && this.mapped) {
      // Otherwise it keeps the size of one that its keys have maximised.
      const { _NET_WM_STATE_MAXIMIZED_HORZ: wide, _NET_WM_STATE_MAXIMIZED_VERT: high } = this.desktop.atoms
      this.desktop.ask(this.wid, '_NET_WM_STATE', 0, wide, high, 1)
    }
    this.whenReady(() => this.putInPlace())
    if (!this.mapped) return void setImmediate(() => this.listener.onBounds(bounds))
    this.desktop.stack.arrange()
    // The window manager may refuse the bounds without sending an event.
    void this.report()
  }

  private putInPlace(): void {
    this.placings++
    this.writeSizeHints()
    const { x, y, width, height } = this.withinBorder(this.wanted)
    this.desktop.client.MoveResizeWindow(this.wid, x, y, width, height)
  }

  show(withFocus: boolean): void {
    this.whenReady(() => this.mapped || this.map(withFocus))
    if (withFocus) this.focus()
  }

  private map(withFocus: boolean): void {
    const { desktop, wid } = this
    this.mapped = true
    this.hasReturned = false
    const states = [...this.states].map(name => desktop.atoms[name])
    desktop.write(wid, '_NET_WM_STATE', 'ATOM', states)
    // The window manager puts one that could have the focus and does not want it now below the one that has it.
    this.takeFocus(withFocus)
    this.putInPlace()
    desktop.client.MapWindow(wid)
  }

  /** Whether the window manager may give this window the focus. A held one passes it on by itself. */
  private takeFocus(allowed: boolean): void {
    const { desktop, wid, isHeld } = this
    const { WM_DELETE_WINDOW, WM_TAKE_FOCUS } = desktop.atoms
    const takes = allowed && this.options.focusable
    const input = Number(takes && !isHeld)
    desktop.write(wid, 'WM_HINTS', 'WM_HINTS', [1 /* input */, input, 0, 0, 0, 0, 0, 0, 0])
    if (isHeld) {
      const protocols = takes ? [WM_DELETE_WINDOW, WM_TAKE_FOCUS] : [WM_DELETE_WINDOW]
      desktop.write(wid, 'WM_PROTOCOLS', 'ATOM', protocols)
    }
  }

  hide(): void {
    this.whenReady(() => {
      if (!this.mapped) return
      this.mapped = false
      this.desktop.stack.remove(this)
      this.desktop.withdraw(this.wid)
    })
  }

  focus(): void {
    this.whenReady(() => {
      if (!this.mapped || !this.options.focusable) return
      this.takeFocus(true)
      this.desktop.activate(this.wid)
    })
  }

  raise(): void {
    this.whenReady(() => this.mapped && void this.desktop.stack.raise(this))
  }

  minimize(): void {
    this.whenReady(() => {
      this.desktop.stack.remove(this)
      this.desktop.ask(this.wid, 'WM_CHANGE_STATE', 3)
    })
  }

  restore(): void {
    this.whenReady(() => {
      // The window manager also brings back what it was minimised with, such as the lesson under the pointer tools.
      if (!this.isListed) this.desktop.stack.remove(this)
      this.desktop.client.MapWindow(this.wid)
      this.desktop.activate(this.wid)
    })
  }

  setLevel(level: number, parent?: X11Frame): void {
    this.parent = parent
    clearTimeout(this.lowering)
    const apply = () => {
      this.level = level
      this.desktop.stack.arrange()
      // If it has the focus, the others on top belong above it from now on.
      void this.desktop.stack.followFocus()
    }
    if (level < this.level) this.lowering = setTimeout(apply, loweringDelay).unref()
    else apply()
  }

  setFullScreen(on: boolean): void {
    this.fullScreen = on
    this.updateFullScreen()
  }

  /** A window manager may keep what only has the size of a monitor out of the way of its panels. */
  private updateFullScreen(): void {
    this.setState('_NET_WM_STATE_FULLSCREEN', this.fillsMonitor())
  }

  monitor(): Rectangle | undefined {
    return this.desktop.monitorOf(this.desktop.inPixels(this.wanted))
  }

  fillsMonitor(): boolean {
    const { options, desktop, wanted } = this
    return this.fullScreen || (!options.decorated && desktop.fillsMonitor(desktop.inPixels(wanted)))
  }

  setAbove = (on: boolean): void => this.setState('_NET_WM_STATE_ABOVE', on)

  setOnAllWorkspaces = (on: boolean): void => this.setState('_NET_WM_STATE_STICKY', on)

  setSkipTaskbar(skip: boolean): void {
    this.setState('_NET_WM_STATE_SKIP_TASKBAR', skip)
    this.setState('_NET_WM_STATE_SKIP_PAGER', skip)
  }

  setClickThrough(on: boolean): void {
    this.clickThrough = on
    this.whenReady(() => {
      const input = 2
      if (on) this.desktop.shape.Rectangles(0, input, this.wid, 0, 0, [])
      else this.desktop.shape.Mask(0, input, this.wid, 0, 0, 0)
    })
  }

  private setState(name: StateName, on: boolean): void {
    if (on === this.states.has(name)) return
    if (on) this.states.add(name)
    else this.states.delete(name)
    this.whenReady(() => {
      if (this.mapped) this.desktop.ask(this.wid, '_NET_WM_STATE', on ? 1 : 0, this.desktop.atoms[name], 0, 1)
    })
  }

  contentOf(bounds: Rectangle): Rectangle {
    return scaled(this.withinBorder(bounds), 1 / this.desktop.scale)
  }

  /** Electron's bounds include the window manager's border; X's exclude it and are in device pixels. */
  private withinBorder(bounds: Rectangle): Rectangle {
    const { x, y, width, height } = this.desktop.inPixels(bounds)
    const [left = 0, right = 0, top = 0, bottom = 0] = this.border
    return {
      x: x + left,
      y: y + top,
      width: Math.max(width - left - right, 1),
      height: Math.max(height - top - bottom, 1),
    }
  }

  private writeSizeHints(): void {
    const { x, y, width, height } = this.withinBorder(this.wanted)
    const { minimum, maximum, aspectRatio = 0 } = this.limits
    const ratio = [Math.round(aspectRatio * 1000), 1000]
    const sizeWithin = ([width, height]: [number, number]) => {
      const inner = this.withinBorder({ x: 0, y: 0, width, height })
      return [width && inner.width, height && inner.height]
    }
    const staticGravity = 10
    const flags =
      1 |
      4 /* position */ |
      (2 | 8) /* size */ |
      (minimum.some(Boolean) ? 16 : 0) |
      (maximum.some(Boolean) ? 32 : 0) |
      (aspectRatio ? 128 : 0) |
      512 /* gravity */
    this.desktop.write(this.wid, 'WM_NORMAL_HINTS', 'WM_SIZE_HINTS', [
      flags,
      ...[x, y, width, height],
      ...sizeWithin(minimum),
      ...sizeWithin(maximum).map(limit => limit || 32_767),
      ...[0, 0], // steps
      ...[...ratio, ...ratio], // least and greatest
      ...[0, 0], // base size
      staticGravity,
    ])
  }

  private async onEvent(event: XEvent): Promise<void> {
    const { atoms } = this.desktop
    const byKeyGrab = event.mode === 1 || event.mode === 2
    switch (event.name) {
      case 'ConfigureNotify':
        return this.report()
      case 'FocusIn':
      case 'FocusOut':
        // Details 5 and above are about pointer focus, not the window's.
        if (!byKeyGrab && (event.detail ?? 0) < 5) this.listener.onFocus(event.name === 'FocusIn')
        return
      case 'MapNotify':
        if (this.mapped) this.desktop.stack.add(this)
        this.takeFocus(true)
        // On a busy machine the window manager may have read the place before we had written it.
        this.place(this.wanted, this.limits)
        // The window manager gives its frame an input shape only if that is set while it manages the window.
        if (this.clickThrough) this.setClickThrough(true)
        return
      case 'ClientMessage':
        if (event.data?.[0] === atoms.WM_DELETE_WINDOW) this.listener.onCloseRequest()
        return
      case 'PropertyNotify':
        if (event.atom === atoms._NET_FRAME_EXTENTS) {
          const border = await this.desktop.numbers(this.wid, '_NET_FRAME_EXTENTS')
          if (border.length !== 4 || border.join() === this.border.join()) return
          this.border = border
          if (this.mapped) this.place(this.wanted, this.limits)
        } else if (event.atom === atoms.WM_STATE) {
          const [state] = await this.desktop.numbers(this.wid, 'WM_STATE')
          const minimized = state === 3
          if (minimized === this.isMinimized) return
          this.isMinimized = minimized
          this.hasReturned = state === 1 && !this.isHeld
          if (this.hasReturned) void this.hideFullScreen()
          if (!minimized && this.mapped) this.desktop.stack.add(this)
          this.listener.onMinimized(minimized)
        } else if (event.atom === atoms._NET_WM_STATE && this.hasReturned) await this.hideFullScreen()
    }
  }

  /**
   * From Chromium, which has not asked for it. A window that comes back in full screen would stay minimised for Chromium,
   * without input or a new picture.
   */
  private async hideFullScreen(): Promise<void> {
    const { _NET_WM_STATE_FULLSCREEN: fullScreen } = this.desktop.atoms
    const states = await this.desktop.numbers(this.wid, '_NET_WM_STATE')
    if (!states.includes(fullScreen)) return
    const others = states.filter(state => state !== fullScreen)
    this.desktop.write(this.wid, '_NET_WM_STATE', 'ATOM', others)
  }

  /**
   * Reports the actual bounds. Those from before the window manager has put the window where it was last asked to never
   * replace the wanted ones.
   */
  private async report(): Promise<void> {
    const { placings } = this
    await this.desktop.managerIsDone()
    const inner = await this.desktop.boundsOf(this.wid).catch(() => undefined)
    if (!inner || !this.mapped || placings !== this.placings) return
    const [left = 0, right = 0, top = 0, bottom = 0] = this.border
    const whole = {
      x: inner.x - left,
      y: inner.y - top,
      width: inner.width + left + right,
      height: inner.height + top + bottom,
    }
    this.wanted = scaled(whole, 1 / this.desktop.scale)
    this.listener.onBounds(this.wanted)
  }
}
