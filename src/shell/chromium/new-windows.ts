import { setTimeout as wait } from 'node:timers/promises'
import type { XEvent } from 'x11'
import type { Desktop } from './desktop'

interface NewWindow {
  /** The position that the browser requested. */
  at: [x: number, y: number]
  mapped: boolean
}

interface Expected {
  width?: number
  hidden?: boolean
  found(wid: number): void
}

/**
 * Chromium puts each of its windows on the screen as soon as it has made it, while a window of Electron's is
 * hidden until it is told to show. So every new window of the browser is first put into a parent that is never on
 * the screen, and handed over unmapped. What nobody asked for, such as the notice that a screen is shared, stays there.
 */
export class NewWindows {
  /** Marks the browser's windows, so that a second client's are left alone. */
  readonly className = `lumora-${process.pid}`
  /** The parent that is never on the screen. */
  private readonly shelter: number
  private readonly pending = new Map<number, NewWindow>()
  private readonly expected: Expected[] = []
  private firstOfBrowser?: number
  private hidePromptsUntil = 0

  constructor(private readonly desktop: Desktop) {
    const { client, root } = desktop
    this.shelter = client.AllocID()
    client.CreateWindow(this.shelter, root, 0, 0, 1, 1, 0, 0, 1 /* InputOutput */, 0, {})
  }

  /** The browser's next window, by the width that was asked for it. One that opens hidden is not waited for to appear. */
  next(width?: number, { hidden = false } = {}): Promise<number> {
    return new Promise(found => this.expected.push({ width, hidden, found }))
  }

  /** Hides the browser's capture picker and its sharing notice. On a busy machine they take seconds to appear. */
  hideCapturePrompts(): void {
    this.hidePromptsUntil = Date.now() + 10_000
  }

  /** Returns true if the event was for a window that is still being opened. */
  onEvent(event: XEvent): boolean {
    const { wid } = event
    if (event.name === 'CreateNotify') {
      if (event.parent === this.desktop.root && !event.overrideRedirect) this.track(event)
      return true
    }
    const found = this.pending.get(wid)
    if (!found) return false
    if (event.name === 'DestroyNotify') this.pending.delete(wid)
    // A window manager that was faster puts it back to the root.
    else if (event.name === 'ReparentNotify' && event.parent !== this.shelter) this.take(wid)
    else if (event.name === 'PropertyNotify' && !this.firstOfBrowser) void this.recognize(wid)
    else if (event.name === 'MapNotify' && this.isOfBrowser(wid)) {
      found.mapped = true
      void this.handOver(wid, found)
      void this.showIfUnexpected(wid, found)
    } else if (event.name === 'ConfigureNotify') {
      found.at = [event.x, event.y]
      void this.handOver(wid, found)
    }
    return true
  }

  private track({ wid, x, y }: XEvent): void {
    if (this.firstOfBrowser && !this.isOfBrowser(wid)) return
    const found: NewWindow = { at: [x, y], mapped: false }
    this.pending.set(wid, found)
    this.desktop.listen(wid)
    if (!this.firstOfBrowser) return void this.recognize(wid)
    this.take(wid)
    // Its first resize may have come before we listened to it.
    void this.handOver(wid, found)
    // If the browser was faster and had asked for it to be mapped, the window manager drops that request.
    const giveUp = () => {
      found.mapped = true
      void this.handOver(wid, found)
    }
    setTimeout(giveUp, 3000).unref()
  }

  /** The window ids of one X client share their high bits. */
  private isOfBrowser(wid: number): boolean {
    const beginning = (number: number) => number & ~this.desktop.numberMask
    return this.firstOfBrowser !== undefined && beginning(wid) === beginning(this.firstOfBrowser)
  }

  private async recognize(wid: number): Promise<void> {
    const [name, className] = (await this.desktop.text(wid, 'WM_CLASS')).split('\0')
    // Another of its processes has a window that goes by this name.
    if (name === 'chromium' || className !== this.className || this.firstOfBrowser) return
    this.firstOfBrowser = wid
    for (const each of this.pending.keys()) {
      if (this.isOfBrowser(each)) this.take(each)
      else this.pending.delete(each)
    }
  }

  private take(wid: number): void {
    if (this.isOfBrowser(wid)) this.desktop.client.ReparentWindow(wid, this.shelter, 0, 0)
  }

  /** By its present width: what events and replies say of it may be out of date when they are handled. */
  private async handOver(wid: number, found: NewWindow): Promise<void> {
    const { width } = await this.desktop.boundsOf(wid).catch(() => ({ width: 0 })) // closed
    const expected = this.expectedAs(width)
    if (!expected || !(found.mapped || expected.hidden) || this.pending.get(wid) !== found) return
    this.pending.delete(wid)
    this.expected.splice(this.expected.indexOf(expected), 1)
    // The window manager may have it already. GNOME would go on listing it.
    this.desktop.withdraw(wid)
    expected.found(wid)
  }

  /** The latest match, because an earlier window may have been closed before it got here. */
  private expectedAs(width: number): Expected | undefined {
    // At a fractional scale Chromium rounds both edges outwards.
    return this.expected.findLast(
      expected => expected.width === undefined || Math.abs(width / this.desktop.scale - expected.width) < 2,
    )
  }

  /** A window that the shell did not ask for, such as the developer tools, unless it is closed at once. */
  private async showIfUnexpected(wid: number, found: NewWindow): Promise<void> {
    // The browser's real windows have a WM_CLASS, its prompts and notices have none.
    const isPrompt = (await this.desktop.text(wid, 'WM_CLASS')) === ''
    if (isPrompt && Date.now() < this.hidePromptsUntil) return
    // An expected one may still get its width.
    for (let tries = 0; tries === 0 || (this.expected.length > 0 && tries < 16); tries++) {
      await wait(300, undefined, { ref: false })
    }
    if (this.pending.get(wid) !== found) return
    this.pending.delete(wid)
    this.desktop.client.ReparentWindow(wid, this.desktop.root, ...found.at)
  }
}
