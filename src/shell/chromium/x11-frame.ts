import type { Rectangle } from 'electron'
import type { XEvent } from 'x11'
import type { OpenedPage } from './browser'
import { scaled, type AtomName, type Desktop } from './desktop'
import type { FrameListener, FrameOptions, SizeLimits, WindowFrame } from './window-frame'
import { WindowHolder } from './window-holder'

type StateName = Extract<AtomName, `_NET_WM_STATE_${string}`>

/** How long a window manager may take to put a window where it was asked to. */
const settlingTime = 300
/** Overlays are raised by turning always-on-top off and on again; remapping them for that would flicker. */
export const loweringDelay = 500

export class X11Frame implements WindowFrame {
  private static readonly shown = new Set<X11Frame>()

  private wid = 0
  /** Actions wait here until the window exists, and while the window manager is releasing it. */
  private readonly queued: (() => void)[] = []
  private paused = true
  private readonly states = new Set<StateName>()
  private wanted: Rectangle = { x: 0, y: 0, width: 0, height: 0 }
  private limits: SizeLimits = { minimum: [0, 0], maximum: [0, 0] }
  private placedAt = 0
  private mapped = false
  private minimized = false
  private minimizing = false
  private focused = false
  private clickThrough = false
  private aboveFullScreen = false
  private lowering?: NodeJS.Timeout
  /** Mapped past the window manager, which would keep a focused full-screen window above this one. */
  private overrideRedirect = false
  /** From a managed map until the window manager has handed the window back to the root. */
  private managed = false
  private releaseTimeout?: NodeJS.Timeout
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

  attach({ wid, session, transparency }: OpenedPage): void {
    const onEvent = (event: XEvent) => void this.onEvent(event)
    void wid?.then(async own => {
      if (transparency !== 'alpha') {
        this.desktop.watch(own, onEvent)
        return this.adopt(own)
      }
      const holder = await WindowHolder.around(this.desktop, own, session).catch(() => undefined) // closed meanwhile
      holder?.watch(onEvent)
      if (holder) this.adopt(holder.wid)
    })
  }

  private adopt(wid: number): void {
    this.wid = wid
    const { client, atoms } = this.desktop
    if (!this.options.decorated) {
      client.ChangeProperty(0, wid, atoms._MOTIF_WM_HINTS, atoms._MOTIF_WM_HINTS, 32, [2, 0, 0, 0, 0])
    }
    if (!this.options.focusable) {
      client.ChangeProperty(0, wid, 35 /* WM_HINTS */, 35, 32, [1, 0, 1, 0, 0, 0, 0, 0, 0])
    }
    this.resume()
  }

  private whenReady(action: () => void): void {
    if (this.paused) this.queued.push(action)
    else action()
  }

  private resume(): void {
    this.paused = false
    for (const action of this.queued.splice(0)) this.whenReady(action)
  }

  place(bounds: Rectangle, limits: SizeLimits): void {
    this.wanted = bounds
    this.limits = limits
    this.whenReady(() => this.putInPlace())
    if (!this.mapped) return void setImmediate(() => this.listener.onBounds(bounds))
    // The window manager may refuse the bounds without sending an event.
    setTimeout(() => void this.report(), settlingTime + 10)
  }

  private putInPlace(): void {
    this.placedAt = Date.now()
    this.writeSizeHints()
    const { x, y, width, height } = this.withinBorder(this.wanted)
    this.desktop.client.MoveResizeWindow(this.wid, x, y, width, height)
  }

  show(withFocus: boolean): void {
    this.whenReady(() => {
      if (!this.mapped && this.managed && this.bypassesManager()) this.pauseUntilReleased()
    })
    this.whenReady(() => this.mapped || this.map(withFocus))
    if (withFocus) this.focus()
  }

  private map(withFocus: boolean): void {
    const { client, atoms, hasWindowManager } = this.desktop
    this.mapped = true
    this.overrideRedirect = this.bypassesManager()
    this.managed = hasWindowManager && !this.overrideRedirect
    client.ChangeWindowAttributes(this.wid, { overrideRedirect: Number(this.overrideRedirect) })
    const states = [...this.states].map(name => atoms[name])
    client.ChangeProperty(0, this.wid, atoms._NET_WM_STATE, 4 /* ATOM */, 32, states)
    // A window whose last use was at time 0 does not take the focus when it appears.
    if (!withFocus) client.ChangeProperty(0, this.wid, atoms._NET_WM_USER_TIME, 6 /* CARDINAL */, 32, [0])
    this.putInPlace()
    if (this.overrideRedirect) client.RaiseWindow(this.wid)
    X11Frame.shown.add(this)
    this.stayAboveOwnFullScreen()
    client.MapWindow(this.wid)
  }

  /** The window manager puts a focused full-screen window above all others but its own transient windows. */
  private stayAboveOwnFullScreen(): void {
    if (!this.aboveFullScreen || !this.options.decorated) return
    const owner = [...X11Frame.shown].find(frame => frame.states.has('_NET_WM_STATE_FULLSCREEN'))
    if (!owner || owner === this) return
    this.desktop.client.ChangeProperty(0, this.wid, 68 /* WM_TRANSIENT_FOR */, 33 /* WINDOW */, 32, [
      owner.wid,
    ])
  }

  hide(): void {
    this.minimizing = false
    this.whenReady(() => this.unmap())
  }

  private unmap(): void {
    if (!this.mapped) return
    this.mapped = false
    X11Frame.shown.delete(this)
    this.desktop.withdraw(this.wid)
  }

  setAboveFullScreen(above: boolean): void {
    clearTimeout(this.lowering)
    const apply = () => {
      this.aboveFullScreen = above
      this.remapIfNeeded()
    }
    if (above) apply()
    else this.lowering = setTimeout(apply, loweringDelay).unref()
  }

  /** Only the window manager can minimize a window, or give it a title bar to move and close it by. */
  private bypassesManager(): boolean {
    return this.aboveFullScreen && !this.options.decorated && !this.minimized && !this.minimizing
  }

  /** Override-redirect takes effect only when a window is mapped. */
  private remapIfNeeded(): void {
    this.whenReady(() => {
      if (!this.mapped || this.overrideRedirect === this.bypassesManager()) return
      this.unmap()
      this.show(this.focused)
    })
  }

  private pauseUntilReleased(): void {
    this.paused = true
    this.releaseTimeout = setTimeout(() => this.onReleased(), 3000)
  }

  private onReleased(): void {
    this.managed = false
    clearTimeout(this.releaseTimeout)
    this.resume()
  }

  focus(): void {
    this.whenReady(() => {
      if (!this.mapped || !this.options.focusable) return
      if (this.managed) return this.desktop.ask(this.wid, '_NET_ACTIVE_WINDOW', 2, 0, 0)
      this.desktop.client.RaiseWindow(this.wid)
      this.desktop.client.SetInputFocus(this.wid, 2 /* revert to the parent */)
    })
  }

  raise(): void {
    this.whenReady(() => this.desktop.client.RaiseWindow(this.wid))
  }

  minimize(): void {
    this.minimizing = this.mapped
    this.remapIfNeeded()
    this.whenReady(() => this.desktop.ask(this.wid, 'WM_CHANGE_STATE', 3))
  }

  restore(): void {
    this.whenReady(() => this.desktop.client.MapWindow(this.wid))
  }

  setAbove = (above: boolean): void => this.setState('_NET_WM_STATE_ABOVE', above)

  setFullScreen(on: boolean): void {
    this.setState('_NET_WM_STATE_FULLSCREEN', on)
    for (const frame of X11Frame.shown) frame.stayAboveOwnFullScreen()
  }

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
    this.desktop.client.ChangeProperty(0, this.wid, 40 /* WM_NORMAL_HINTS */, 41 /* WM_SIZE_HINTS */, 32, [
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
        // 2: between the holder and the window inside it.
        if (byKeyGrab || event.detail === 2 || (event.detail ?? 0) >= 5) return
        this.focused = event.name === 'FocusIn'
        return this.listener.onFocus(this.focused)
      case 'ReparentNotify':
        if (event.parent !== this.desktop.root) return
        if (!this.mapped) this.onReleased()
        // A slow window manager releases the window after we have mapped it, and unmaps it again.
        else if (this.overrideRedirect) this.map(false)
        return
      case 'MapNotify':
        // The window manager gives its frame an input shape only if that is set while it manages the window.
        if (this.managed && this.clickThrough) this.setClickThrough(true)
        return
      case 'ClientMessage':
        if (event.message_type === atoms.WM_PROTOCOLS) return this.listener.onCloseRequest()
        // Chromium asks for the focus when it is clicked; the window manager knows neither kind of window.
        if (event.message_type !== atoms._NET_ACTIVE_WINDOW || event.data?.[0] === 2 /* our own */) return
        if (this.overrideRedirect || event.wid !== this.wid) this.focus()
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
          if (minimized === this.minimized) return
          this.minimized = minimized
          this.minimizing = false
          this.remapIfNeeded()
          this.listener.onMinimized(minimized)
        }
    }
  }

  /** Reports the actual bounds once the window manager has had time to apply the request. */
  private async report(): Promise<void> {
    const inner = await this.desktop.boundsOf(this.wid).catch(() => undefined)
    if (!inner || !this.mapped) return
    const [left = 0, right = 0, top = 0, bottom = 0] = this.border
    const whole = {
      x: inner.x - left,
      y: inner.y - top,
      width: inner.width + left + right,
      height: inner.height + top + bottom,
    }
    const bounds = scaled(whole, 1 / this.desktop.scale)
    const asWanted = Object.entries(bounds).every(
      ([side, value]) => this.wanted[side as keyof Rectangle] === value,
    )
    if (!asWanted && Date.now() - this.placedAt < settlingTime) return
    this.wanted = bounds
    this.listener.onBounds(bounds)
  }
}
