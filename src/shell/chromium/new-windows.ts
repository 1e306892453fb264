import type { XEvent } from 'x11'
import type { Desktop } from './desktop'

/** Far outside of every screen. */
const nowhere = -20_000

interface Newcomer {
  width: number
  /** Where the browser meant to put it. */
  at: [x: number, y: number]
  /** Kept from the screen. */
  held: boolean
  /** Stays there for good: it would be in the picture when a page films the screen. */
  unwanted: boolean
}

/**
 * Chromium puts each of its windows on the screen as soon as it has made it, while a window of Electron's is
 * hidden until it is told to show. So every new window of the browser is caught here before anyone sees it,
 * and handed over unmapped.
 */
export class NewWindows {
  /** Marks the browser's windows, so that a second client's are left alone. */
  readonly className = `lumora-${process.pid}`
  private readonly newcomers = new Map<number, Newcomer>()
  private readonly expected: { width?: number; found(wid: number): void }[] = []
  private lastOurs = 0
  private quietUntil = 0

  constructor(private readonly desktop: Desktop) {}

  /** The browser's next window, by the width that was asked for it. */
  next(width?: number): Promise<number> {
    return new Promise(found => this.expected.push({ width, found }))
  }

  /** For a moment keeps the browser from asking what to film, and from saying that it does. */
  keepQuiet(): void {
    this.quietUntil = Date.now() + 3000
  }

  /** Says whether the event concerned a window that is still on its way. */
  onEvent(event: XEvent): boolean {
    if (event.name === 'CreateNotify') {
      if (event.parent === this.desktop.root && !event.overrideRedirect) this.meet(event)
      return true
    }
    const newcomer = this.newcomers.get(event.wid)
    if (!newcomer) return false
    if (event.name === 'DestroyNotify') this.newcomers.delete(event.wid)
    else if (event.name === 'MapNotify') void this.onShown(event.wid, newcomer)
    else if (event.name === 'PropertyNotify') void this.recognize(event.wid)
    else if (event.name === 'ConfigureNotify') this.onPlaced(event, newcomer)
    return true
  }

  private onPlaced({ wid, x, y, width }: XEvent, newcomer: Newcomer): void {
    newcomer.width = width
    if (!newcomer.held || x === nowhere) return
    newcomer.at = [x, y]
    this.desktop.client.MoveWindow(wid, nowhere, nowhere)
  }

  private meet({ wid, width }: XEvent): void {
    this.newcomers.set(wid, { width, at: [0, 0], held: false, unwanted: false })
    this.desktop.listen(wid)
    void this.recognize(wid)
    setTimeout(() => void this.recognize(wid, true), 10)
  }

  /** The browser's real windows have their class from the first moment on, its questions and notices never. */
  private async recognize(wid: number, hasHadTime = false): Promise<void> {
    const [name, className] = (await this.desktop.text(wid, 'WM_CLASS')).split('\0')
    const newcomer = this.newcomers.get(wid)
    if (!newcomer || newcomer.held) return
    // It also has small windows for the clipboard and the like, which go by this name.
    const isOurs = className === this.className && name !== 'chromium'
    newcomer.unwanted = hasHadTime && !className && Date.now() < this.quietUntil && this.isOfBrowser(wid)
    if (isOurs) this.lastOurs = wid
    if (isOurs || newcomer.unwanted) this.hold(wid, newcomer)
  }

  /** The window manager leaves such a window alone: nobody draws a frame around it or gives it the focus. */
  private hold(wid: number, newcomer: Newcomer): void {
    newcomer.held = true
    this.desktop.client.ChangeWindowAttributes(wid, { overrideRedirect: 1 })
    this.desktop.client.MoveWindow(wid, nowhere, nowhere)
    // If Chromium had already asked for it to be mapped, the window manager drops that request now.
    const isStuck = () =>
      this.newcomers.has(wid) && !newcomer.unwanted && this.expectedIndex(newcomer.width) >= 0
    setTimeout(() => isStuck() && this.desktop.client.MapWindow(wid), 3000).unref()
  }

  /** The latest match, because an earlier window may have been closed before it got here. */
  private expectedIndex(width: number): number {
    return this.expected.findLastIndex(
      expected => expected.width === undefined || Math.abs(expected.width * this.desktop.scale - width) < 1,
    )
  }

  private async onShown(wid: number, newcomer: Newcomer): Promise<void> {
    // While this process is busy, a window can be mapped before its class has been read.
    if (!newcomer.held) await this.recognize(wid)
    // Its first resize may have been missed as well.
    if (newcomer.held) newcomer.width = (await this.desktop.boundsOf(wid).catch(() => newcomer)).width
    const { held, unwanted, width, at } = newcomer
    if (unwanted || !this.newcomers.delete(wid) || !held) return
    this.desktop.withdraw(wid)
    await this.desktop.untilReleased(wid)
    this.desktop.client.ChangeWindowAttributes(wid, { overrideRedirect: 0 })
    const index = this.expectedIndex(width)
    if (index >= 0) this.expected.splice(index, 1)[0]!.found(wid)
    else this.letStrangerIn(wid, at)
  }

  /** Windows of one program have numbers that begin alike. */
  private isOfBrowser(wid: number): boolean {
    const beginning = (number: number) => number & ~this.desktop.numberMask
    return beginning(wid) === beginning(this.lastOurs)
  }

  /** A window that the shell did not ask for, such as the developer tools, unless it is closed at once. */
  private letStrangerIn(wid: number, [x, y]: [number, number]): void {
    setTimeout(() => {
      this.desktop.client.MoveWindow(wid, x, y)
      this.desktop.client.MapWindow(wid)
    }, 300)
  }
}
