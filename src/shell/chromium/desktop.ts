import type { Point, Rectangle } from 'electron'
import type { Pixels } from './native-image'
import { shellEvents } from './events'
import { NewWindows } from './new-windows'
import { listOutputs } from './outputs'
import { WindowStack } from './window-stack'
import { workAreas } from './work-areas'
import type { Keys } from './keyboard'
import x11, {
  type PointerPlace,
  type ScreenSaver,
  type Shape,
  type XClient,
  type XDisplay,
  type XEvent,
  type XInput,
} from 'x11'

const eventMask = {
  mouse: 0x4 | 0x8 | 0x10 | 0x20 | 0x40, // press, release, enter, leave, move
  structure: 0x20000,
  substructure: 0x80000,
  redirect: 0x100000,
  focus: 0x200000,
  property: 0x400000,
}

/** The detail of the root window's events when the focus goes to none of X's windows, or comes back from there. */
const noWindow = 7

/** In milliseconds. A desktop on Wayland hears of a click before the X server does. */
const maxClickDelay = 50

/** In milliseconds: how long a window manager may take to renew the work area, and from one time to the next. */
const [maxRenewalTime, renewalPause] = [1000, 100]

const atomNames = [
  'ATOM',
  'CARDINAL',
  'UTF8_STRING',
  'WINDOW',
  'WM_CHANGE_STATE',
  'WM_CLASS',
  'WM_DELETE_WINDOW',
  'WM_HINTS',
  'WM_NORMAL_HINTS',
  'WM_PROTOCOLS',
  'WM_SIZE_HINTS',
  'WM_STATE',
  'WM_TAKE_FOCUS',
  'WM_TRANSIENT_FOR',
  '_GTK_WORKAREAS_D0',
  '_MOTIF_WM_HINTS',
  '_NET_ACTIVE_WINDOW',
  '_NET_CLIENT_LIST',
  '_NET_CLIENT_LIST_STACKING',
  '_NET_FRAME_EXTENTS',
  '_NET_RESTACK_WINDOW',
  '_NET_WM_CM_S0',
  '_NET_WM_ICON',
  '_NET_WM_NAME',
  '_NET_WM_STATE',
  '_NET_WM_STATE_ABOVE',
  '_NET_WM_STATE_FULLSCREEN',
  '_NET_WM_STATE_MAXIMIZED_HORZ',
  '_NET_WM_STATE_MAXIMIZED_VERT',
  '_NET_WM_STATE_SKIP_PAGER',
  '_NET_WM_STATE_SKIP_TASKBAR',
  '_NET_WM_STATE_STICKY',
  '_NET_WM_STRUT',
  '_NET_WM_STRUT_PARTIAL',
  '_NET_WM_WINDOW_TYPE',
  '_NET_WM_WINDOW_TYPE_NORMAL',
  '_NET_WM_WINDOW_TYPE_UTILITY',
  '_NET_WORKAREA',
] as const
export type AtomName = (typeof atomNames)[number]

/** Scales a rectangle, rounding to whole pixels. */
export const scaled = ({ x, y, width, height }: Rectangle, factor: number): Rectangle => ({
  x: Math.round(x * factor),
  y: Math.round(y * factor),
  width: Math.round(width * factor),
  height: Math.round(height * factor),
})

const nameOf = ({ x, y, width, height }: Rectangle): string => [x, y, width, height].join()

/**
 * The X display: its windows, its events and requests to the window manager. It counts in device
 * pixels, of which one unit of Electron's and of the pages takes `scale`.
 */
export class Desktop {
  readonly newWindows: NewWindows
  readonly stack: WindowStack
  private readonly grabbed = new Map<string, () => void>()
  /** When a grabbed key was released last, by the X server's clock. */
  private releasedAt?: number
  private keyboard?: Promise<number[][]>
  /** The pixels of each monitor and work area, by their bounds in units. */
  private readonly monitors = new Map<string, Rectangle>()
  private readonly watchers = new Map<number, (event: XEvent) => void>()
  private onRootChanged?: (event: XEvent) => void
  private wholeMonitors: Rectangle[] = []
  /** On Wayland: when a mouse button was pressed last on an X window, by the X server's clock. */
  pressedAt = 0
  /** A window that is never shown. The window manager moves it in turn, which tells how far it has got. */
  private readonly marker: number
  private markerPlace = 0
  /** What waits for the marker, by its place. */
  private readonly waiting = new Map<number, () => void>()

  private constructor(
    readonly client: XClient,
    readonly root: number,
    readonly atoms: Record<AtomName, number>,
    readonly shape: Shape,
    /** The bits of a window id that vary within one X client. */
    readonly numberMask: number,
    readonly scale: number,
  ) {
    client.on('event', event => this.onEvent(event))
    // The only expected error is a request for a window that has just been destroyed.
    client.on('error', () => {})
    this.marker = client.AllocID()
    client.CreateWindow(this.marker, root, 0, 0, 1, 1, 0, 0, 1 /* InputOutput */, 0, {})
    this.watch(this.marker, ({ x }) => {
      this.waiting.get(x)?.()
      this.waiting.delete(x)
    })
    const events = eventMask.substructure | eventMask.structure | eventMask.property | eventMask.focus
    client.ChangeWindowAttributes(root, { eventMask: events })
    this.newWindows = new NewWindows(this)
    this.stack = new WindowStack(this)
  }

  /** Without a scale it takes the one that the desktop's settings ask for. */
  static async connect(display: string, scale: number): Promise<Desktop> {
    const { client, screen, resource_mask: numberMask } = await openDisplay(display)
    const { root } = screen[0]!
    const [shape, ...atoms] = await Promise.all([
      answer<Shape>(reply => client.require('shape', reply)),
      ...atomNames.map(name => answer<number>(reply => client.InternAtom(false, name, reply))),
    ])
    const byName = Object.fromEntries(atomNames.map((name, index) => [name, atoms[index]!]))
    const atom = byName as Record<AtomName, number>
    const desktop = new Desktop(client, root, atom, shape, numberMask, scale || (await scaleOf(client, root)))
    await desktop.displays()
    return desktop
  }

  async hasCompositor(): Promise<boolean> {
    return (
      (await answer<number>(reply => this.client.GetSelectionOwner(this.atoms._NET_WM_CM_S0, reply))) !== 0
    )
  }

  watch(wid: number, watcher: (event: XEvent) => void): void {
    this.watchers.set(wid, watcher)
    this.listen(wid)
  }

  watchMouse(wid: number, watcher: (event: XEvent) => void): void {
    this.watchers.set(wid, watcher)
    this.client.ChangeWindowAttributes(wid, { eventMask: eventMask.mouse })
  }

  listen(wid: number): void {
    const events = eventMask.structure | eventMask.property | eventMask.focus
    this.client.ChangeWindowAttributes(wid, { eventMask: events })
  }

  write(wid: number, property: AtomName, type: AtomName, values: number[]): void {
    this.client.ChangeProperty(0, wid, this.atoms[property], this.atoms[type], 32, values)
  }

  /** Empty if the window has no such property, or is gone. */
  private async read(wid: number, property: AtomName): Promise<Buffer> {
    const found = answer<{ data: Buffer }>(reply =>
      this.client.GetProperty(0, wid, this.atoms[property], 0, 0, 256, reply),
    )
    return found.then(
      ({ data }) => data,
      () => Buffer.alloc(0),
    )
  }

  async text(wid: number, property: AtomName): Promise<string> {
    return (await this.read(wid, property)).toString()
  }

  async numbers(wid: number, property: AtomName): Promise<number[]> {
    const data = await this.read(wid, property)
    return Array.from({ length: Math.floor(data.length / 4) }, (_, index) => data.readInt32LE(index * 4))
  }

  /** One display per monitor, with its work area, in Electron's units. */
  async displays(): Promise<{ id: number; bounds: Rectangle; workArea: Rectangle; scaleFactor: number }[]> {
    const outputs = await listOutputs(this.client, this.root)
    if (outputs.length === 0) outputs.push({ id: 1, bounds: await this.boundsOf(this.root) })
    this.wholeMonitors = outputs.map(({ bounds }) => bounds)
    const areas = await workAreas(this, this.wholeMonitors)
    return outputs.map(({ id, bounds }, index) => ({
      id,
      bounds: this.inUnits(bounds),
      workArea: this.inUnits(areas[index]!),
      scaleFactor: this.scale,
    }))
  }

  /** A monitor's bounds in Electron's units. `inPixels` returns the same pixels for them. */
  private inUnits(pixels: Rectangle): Rectangle {
    const bounds = scaled(pixels, 1 / this.scale)
    this.monitors.set(nameOf(bounds), pixels)
    return bounds
  }

  /** A monitor's pixels need not be a whole number of units, and what fills it must not stand out. */
  inPixels(bounds: Rectangle): Rectangle {
    return this.monitors.get(nameOf(bounds)) ?? scaled(bounds, this.scale)
  }

  /** The one that shows the middle of a window. */
  monitorOf({ x, y, width, height }: Rectangle): Rectangle | undefined {
    const middle = { x: x + width / 2, y: y + height / 2, width: 0, height: 0 }
    return this.wholeMonitors.find(monitor => nameOf(intersection(monitor, middle)) === nameOf(middle))
  }

  onlyMonitor(): Rectangle | undefined {
    return this.wholeMonitors.length === 1 ? this.wholeMonitors[0] : undefined
  }

  /** `pixels` are a window's bounds. */
  fillsMonitor(pixels: Rectangle): boolean {
    return this.wholeMonitors.some(monitor => nameOf(monitor) === nameOf(pixels))
  }

  onDisplaysChanged(listener: (displays: Awaited<ReturnType<Desktop['displays']>>) => void): void {
    let settling: NodeJS.Timeout | undefined
    this.onRootChanged = event => {
      const isResized = event.name === 'ConfigureNotify' && event.wid1 === this.root
      if (!isResized && event.atom !== this.atoms._NET_WORKAREA) return
      clearTimeout(settling)
      // The window manager renews the work area later than the X server changes the monitors, and often twice.
      // One that goes meanwhile brings another event.
      const report = () => void this.displays().then(listener, () => {})
      settling = setTimeout(report, isResized ? maxRenewalTime : renewalPause).unref()
    }
  }

  /** A window's screen bounds. Its own geometry is relative to the window manager's frame. */
  async boundsOf(wid: number): Promise<Rectangle> {
    const [{ width, height }, { destX: x, destY: y }] = await Promise.all([
      answer<{ width: number; height: number }>(reply => this.client.GetGeometry(wid, reply)),
      answer<{ destX: number; destY: number }>(reply =>
        this.client.TranslateCoordinates(wid, this.root, 0, 0, reply),
      ),
    ])
    return { x, y, width, height }
  }

  /** Reads the pixels of a part of the screen. */
  async pixelsOf(area: Rectangle): Promise<Pixels> {
    const { x, y, width, height } = intersection(area, await this.boundsOf(this.root))
    if (width < 1 || height < 1) return { data: Buffer.alloc(0), width: 0, height: 0 }
    const zPixmap = 2
    const { data } = await answer<{ data: Buffer }>(reply =>
      this.client.GetImage(zPixmap, this.root, x, y, width, height, 0xffffff, reply),
    )
    return { data, width, height }
  }

  /** The windows of all programs, as a taskbar would list them. */
  async windows(): Promise<{ wid: number; title: string; bounds: Rectangle }[]> {
    const wids = await this.numbers(this.root, '_NET_CLIENT_LIST')
    const windows = wids.map(async wid => {
      const [title, bounds] = await Promise.all([this.text(wid, '_NET_WM_NAME'), this.boundsOf(wid)])
      return { wid, title, bounds }
    })
    const found = await Promise.allSettled(windows) // some close during the query
    return found.flatMap(result => (result.status === 'fulfilled' ? [result.value] : []))
  }

  private queryPointer(wid: number): Promise<PointerPlace> {
    return answer(reply => this.client.QueryPointer(wid, reply))
  }

  /** Where the pointer is, in Electron's units. */
  async pointer(): Promise<Point> {
    const { rootX, rootY } = await this.queryPointer(this.root)
    return { x: Math.floor(rootX / this.scale), y: Math.floor(rootY / this.scale) }
  }

  async isMousePressed(): Promise<boolean> {
    const { keyMask } = await this.queryPointer(this.root)
    return (keyMask & 0x1f00) !== 0
  }

  /**
   * For a desktop on Wayland: who gets a click gets the keyboard. GNOME 43 would give it to another window, as it forgets
   * that one lets the mouse through whenever that one draws something, and may not notice that it no longer does.
   */
  async followClicks(): Promise<void> {
    const input = await answer<XInput>(reply => this.client.require('xinput', reply))
    input.XISelectEvents(this.root, { deviceId: 1 /* all */, mask: ['RawButtonPress'] })
  }

  /** Which program's window got the click of that time: 0 for none, undefined if there was no click. */
  async clickedWindow(time: number): Promise<number | undefined> {
    const programs = await this.numbers(this.root, '_NET_CLIENT_LIST')
    let wid = this.root
    while (wid && !programs.includes(wid)) {
      const { child } = await this.queryPointer(wid).catch(() => ({ child: 0 })) // closed by the click
      wid = child
    }
    const delay = this.pressedAt - time
    return delay >= 0 && delay < maxClickDelay ? wid : undefined
  }

  /** For how many seconds nobody has used the mouse or the keyboard. */
  async idleTime(): Promise<number> {
    const saver = await answer<ScreenSaver>(reply => this.client.require('screen-saver', reply))
    const { idle } = await answer<{ idle: number }>(reply => saver.QueryInfo(this.root, reply))
    return Math.floor(idle / 1000)
  }

  /** Grabs a key combination globally. Returns false if another program has grabbed it. */
  async grabKeys({ modifiers, symbol }: Keys, locks: number[], pressed: () => void): Promise<boolean> {
    const code = await this.keyCode(symbol)
    this.grabbed.set(`${modifiers}:${code}`, pressed)
    const asynchronous = 1
    const grabs = locks.map(lock =>
      answer<void>(reply =>
        this.client.GrabKey(this.root, 0, modifiers | lock, code, asynchronous, asynchronous, reply),
      ),
    )
    return Promise.all(grabs).then(
      () => true,
      () => false,
    )
  }

  async releaseKeys({ modifiers, symbol }: Keys, locks: number[]): Promise<void> {
    const code = await this.keyCode(symbol)
    this.grabbed.delete(`${modifiers}:${code}`)
    for (const lock of locks) this.client.UngrabKey(this.root, code, modifiers | lock)
  }

  /** The keycode of this keysym in the current layout. */
  private async keyCode(symbol: number): Promise<number> {
    const first = 8
    this.keyboard ??= answer<number[][]>(reply => this.client.GetKeyboardMapping(first, 248, reply))
    const keys = await this.keyboard
    return (
      first +
      Math.max(
        keys.findIndex(symbols => symbols.includes(symbol)),
        0,
      )
    )
  }

  /** Resolves once the window manager has done all that it has been asked until now. */
  managerIsDone(): Promise<void> {
    const place = (this.markerPlace = (this.markerPlace + 1) % 30_000) // X counts to 32767
    this.client.MoveWindow(this.marker, place, 0)
    return new Promise(done => this.waiting.set(place, done))
  }

  /** Asks the window manager to do something to a window. */
  ask(wid: number, what: AtomName, ...data: number[]): void {
    this.client.SendClientMessage(this.root, wid, this.atoms[what], 32, data)
  }

  /** GNOME refuses what seems older than the last click or key. The X server counts the same milliseconds. */
  activate(wid: number, time = Number(process.hrtime.bigint() / 1_000_000n) >>> 0): void {
    this.ask(wid, '_NET_ACTIVE_WINDOW', 2 /* on the user's behalf */, time, 0)
  }

  /** Unmaps a window as ICCCM prescribes. */
  withdraw(wid: number): void {
    this.client.UnmapWindow(wid)
    const event = { name: 'UnmapNotify', event: this.root, wid, fromConfigure: false }
    this.client.SendEvent(this.root, 0, eventMask.substructure | eventMask.redirect, event)
  }

  private onEvent(event: XEvent): void {
    if (this.newWindows.onEvent(event)) return
    if (event.name === 'KeyRelease') this.releasedAt = event.time
    else if (event.name === 'KeyPress') {
      if (event.time === this.releasedAt) return // one that is held down repeats both at once
      const modifiers = (event.buttons ?? 0) & (1 | 4 | 8 | 64)
      this.grabbed.get(`${modifiers}:${event.keycode}`)?.()
    } else if (event.name === 'XIRawButtonPress') {
      if (event.detail! > 3) return // the wheel
      this.pressedAt = event.time!
      // Later than the click itself, so that GNOME doesn't count one of ours as used last.
      const time = event.time! + 1
      void this.clickedWindow(event.time!).then(clicked => clicked && this.activate(clicked, time))
    } else if (event.wid === this.root) {
      this.onRootChanged?.(event)
      if (event.detail === noWindow) {
        // Meanwhile X still calls its last one active.
        if (event.name === 'FocusIn') this.stack.followWaylandFocus()
        else void this.stack.followFocus()
      }
      if (event.atom === this.atoms._NET_CLIENT_LIST_STACKING) void this.stack.keepLevels()
      if (event.atom !== this.atoms._NET_ACTIVE_WINDOW) return
      void this.stack.followFocus()
      shellEvents.emit('active-window-changed')
    } else if (event.event === undefined || event.event === event.wid) {
      this.watchers.get(event.wid)?.(event)
      if (event.name === 'DestroyNotify') this.watchers.delete(event.wid)
    }
  }
}

/** Desktops tell the scale by the resolution of their fonts, the variable, or both. */
async function scaleOf(client: XClient, root: number): Promise<number> {
  const resources = await answer<{ data: Buffer }>(reply =>
    client.GetProperty(0, root, 23 /* RESOURCE_MANAGER */, 0, 0, 65_536, reply),
  )
  const [, resolution] = /^Xft\.dpi:\s*([\d.]+)/m.exec(resources.data.toString()) ?? []
  return Math.max(Number(resolution ?? 96) / 96, Number(process.env['GDK_SCALE']) || 1)
}

export async function openDisplay(display: string): Promise<XDisplay> {
  const opened = await answer<XDisplay>(reply => x11.createClient({ display }, reply))
  // The package caches atoms in one object for all connections, but they differ from server to server.
  opened.client.atoms = {}
  return opened
}

export function answer<T>(ask: (reply: (error: Error | null, value: T) => void) => void): Promise<T> {
  return new Promise((done, failed) => {
    ask((error, value) => {
      if (error) failed(error)
      else done(value)
      return true // handled: the package must not emit it again
    })
  })
}

export function intersection(a: Rectangle, b: Rectangle): Rectangle {
  const x = Math.max(a.x, b.x)
  const y = Math.max(a.y, b.y)
  return {
    x,
    y,
    width: Math.min(a.x + a.width, b.x + b.width) - x,
    height: Math.min(a.y + a.height, b.y + b.height) - y,
  }
}
