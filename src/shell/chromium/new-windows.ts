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
      if (event.parent === this.desktop.root && !event.overrideRedirect) this.meet(event.wid)
      return true
    }
    const newcomer = this.newcomers.get(event.wid)
    if (!newcomer) return false
    if (event.name === 'DestroyNotify') this.newcomers.delete(event.wid)
    else if (event.name === 'MapNotify') this.onShown(event.wid, newcomer)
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

  private meet(wid: number): void {
    this.newcomers.set(wid, { width: 0, at: [0, 0], held: false, unwanted: false })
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
  }

  private onShown(wid: number, { held, unwanted, width, at }: Newcomer): void {
    if (unwanted) return
    this.newcomers.delete(wid)
    if (!held) return
    this.desktop.client.UnmapWindow(wid)
    this.desktop.client.ChangeWindowAttributes(wid, { overrideRedirect: 0 })
    // The latest, for an earlier window may have been closed before it got here.
    const index = this.expected.findLastIndex(
      expected => expected.width === undefined || Math.abs(expected.width * this.desktop.scale - width) < 1,
    )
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
