import { setTimeout as wait } from 'node:timers/promises'
import type { XEvent } from 'x11'
import { answer, type Desktop } from './desktop'
import type { DevToolsSession } from './devtools'

const stringType = 31
const revertToParent = 2
/** In milliseconds. Each check waits twice as long as the one before. */
const [firstSizeCheck, lastSizeCheck] = [50, 15_000]
/** In an app window Chromium keeps so many pixels along each edge for resizing, and the page gets no mouse there. */
const edgeInUnits = 5

/**
 * An X window of the shell's own around a window of the alpha app. The window manager sees only the holder:
 * an app window would close on Alt+F4 without asking its page, so `close` could not be prevented.
 */
export class WindowHolder {
  readonly wid: number
  private readonly colormap: number
  /** Invisible, above the edges of the inner window. */
  private readonly rim: number
  private readonly edge: number
  /** A new array for each size that was asked for. */
  private size: [width: number, height: number] = [1, 1]

  private constructor(
    private readonly desktop: Desktop,
    private readonly inner: number,
    private readonly page: DevToolsSession,
    { depth, visual }: { depth: number; visual: number },
  ) {
    const { client, root, atoms } = desktop
    this.edge = Math.ceil(edgeInUnits * desktop.scale)
    this.wid = client.AllocID()
    this.rim = client.AllocID()
    this.colormap = client.AllocID()
    client.CreateColormap(this.colormap, root, visual, 0)
    const attributes = { backgroundPixel: 0, borderPixel: 0, colormap: this.colormap }
    client.CreateWindow(this.wid, root, 0, 0, 1, 1, 0, depth, 1 /* InputOutput */, visual, attributes)
    client.ChangeProperty(0, this.wid, atoms.WM_CLASS, stringType, 8, 'lumora\0Lumora\0')
    client.CreateWindow(this.rim, this.wid, 0, 0, 1, 1, 0, 0, 2 /* InputOnly */, 0, {})
    client.MapWindow(this.rim)
    this.embed()
    void this.copyTitle()
  }

  private embed(): void {
    const { client } = this.desktop
    client.ReparentWindow(this.inner, this.wid, 0, 0)
    client.MapWindow(this.inner)
    client.RaiseWindow(this.rim)
  }

  /** Rejects if the window has closed meanwhile. */
  static async around(desktop: Desktop, inner: number, page: DevToolsSession): Promise<WindowHolder> {
    const [{ depth }, { visual }] = await Promise.all([
      answer<{ depth: number }>(reply => desktop.client.GetGeometry(inner, reply)),
      answer<{ visual: number }>(reply => desktop.client.GetWindowAttributes(inner, reply)),
    ])
    return new WindowHolder(desktop, inner, page, { depth, visual })
  }

  watch(listener: (event: XEvent) => void): void {
    this.desktop.watch(this.wid, event => {
      const { atoms } = this.desktop
      if (event.name === 'ConfigureNotify') void this.resizeInner(event.width, event.height)
      if (event.data?.[0] === atoms.WM_TAKE_FOCUS) void this.takeFocus(event.data[1]!)
      listener(event)
    })
    this.desktop.watchMouse(this.rim, event => this.passOn(event))
    this.desktop.watch(this.inner, event => this.onInnerEvent(event))
  }

  /** When the window manager offers it, unless for a click that another window has got. */
  private async takeFocus(time: number): Promise<void> {
    const clicked = await this.desktop.clickedWindow(time)
    if (clicked !== undefined && clicked !== this.wid) return
    // If it came by way of the holder, the page would lose the focus at each click.
    this.desktop.client.SetInputFocus(this.inner, revertToParent)
  }

  /** The mouse on the rim, as if it were a little further inside. */
  private passOn(event: XEvent): void {
    const [width, height] = this.size
    const { x, y, name } = event
    const hasLeft = x < 0 || y < 0 || x >= width || y >= height
    if (name === 'LeaveNotify' && !hasLeft) return // to the inner window
    const dx = Math.min(Math.max(x, this.edge), width - this.edge - 1) - x
    const dy = Math.min(Math.max(y, this.edge), height - this.edge - 1) - y
    const place = { x: x + dx, y: y + dy, rootx: event.rootx! + dx, rooty: event.rooty! + dy }
    this.desktop.client.SendEvent(this.inner, 0, 0, { ...event, ...place, wid: this.inner })
  }

  private async resizeInner(width: number, height: number): Promise<void> {
    const { client, shape } = this.desktop
    const { edge } = this
    const between = Math.max(height - 2 * edge, 0)
    client.MoveResizeWindow(this.rim, 0, 0, width, height)
    shape.Rectangles(0, 2 /* input */, this.rim, 0, 0, [
      [0, 0, width, edge],
      [0, height - edge, width, edge],
      [0, edge, edge, between],
      [width - edge, edge, edge, between],
    ])
    const size = (this.size = [width, height])
    client.MoveResizeWindow(this.inner, 0, 0, width, height)
    // Chromium often misses a resize that follows the reparenting at once. It keeps its old size, beyond which the page
    // gets no mouse.
    for (let delay = firstSizeCheck; delay < lastSizeCheck; delay *= 2) {
      await wait(delay, undefined, { ref: false })
      if ((await this.pageFits()) || this.size !== size) return
      client.MoveResizeWindow(this.inner, 0, 0, width + 1, height)
      client.MoveResizeWindow(this.inner, 0, 0, width, height)
    }
  }

  /** Not while the page can't answer, as in the middle of a navigation. */
  private async pageFits(): Promise<boolean> {
    const { scale } = this.desktop
    const expression = '[innerWidth, innerHeight]'
    const reply = await this.page
      .send('Runtime.evaluate', { expression, returnByValue: true })
      .catch(() => {})
    const inner = reply?.result.value as number[] | undefined
    // At a fractional scale Chromium rounds both edges outwards.
    return this.size.every((length, side) => {
      const excess = Number(inner?.[side]) * scale - length
      return excess > -1 && excess < 2 * scale
    })
  }

  private onInnerEvent({ name, atom, parent }: XEvent): void {
    const { client, atoms, root } = this.desktop
    // A window manager that saw the window first hands it back to the root when it notices the change.
    if (name === 'ReparentNotify' && parent === root) this.embed()
    if (name === 'PropertyNotify' && atom === atoms._NET_WM_NAME) void this.copyTitle()
    if (name === 'DestroyNotify') {
      this.size = [0, 0]
      client.DestroyWindow(this.wid)
      client.FreeColormap(this.colormap)
    }
  }

  private async copyTitle(): Promise<void> {
    const { client, atoms } = this.desktop
    const title = await this.desktop.text(this.inner, '_NET_WM_NAME')
    client.ChangeProperty(0, this.wid, atoms._NET_WM_NAME, atoms.UTF8_STRING, 8, Buffer.from(title))
  }
}
