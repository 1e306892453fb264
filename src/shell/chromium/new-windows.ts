import { setTimeout as wait } from 'node:timers/promises'
import type { XEvent } from 'x11'
import type { Desktop } from './desktop'

/** Far outside every screen. */
const offScreen = -20_000

interface PendingWindow {
  width: number
  /** The position that the browser requested. */
  at: [x: number, y: number]
  /** Held off screen. */
  held: boolean
  /** Never shown: it would appear in screen captures. */
  unwanted: boolean
  /** It has the keyboard focus, and this window had it before. */
  focusedAfter?: number
  withdrawn?: boolean
}

/**
 * Chromium puts each of its windows on the screen as soon as it has made it, while a window of Electron's is
 * hidden until it is told to show. So every new window of the browser is caught here before anyone sees it,
 * and handed over unmapped.
 */
export class NewWindows {
  /** Marks the browser's windows, so that a second client's are left alone. */
  readonly className = `lumora-${process.pid}`
  private readonly pending = new Map<number, PendingWindow>()
  private readonly expected: { width?: number; found(wid: number): void }[] = []
  private lastOurs = 0
  private lastBlur = { wid: 0, at: 0 }
  private hidePromptsUntil = 0

  constructor(private readonly desktop: Desktop) {}

  /** The browser's next window, by the width that was asked for it. */
  next(width?: number): Promise<number> {
    return new Promise(found => this.expected.push({ width, found }))
  }

  /** Hides the browser's capture picker and its sharing notice. On a busy machine they take seconds to appear. */
  hideCapturePrompts(): void {
    this.hidePromptsUntil = Date.now() + 10_000
  }

  /** Returns true if the event was for a window that is still being opened. */
  onEvent(event: XEvent): boolean {
    if (event.name === 'CreateNotify') {
      if (event.parent === this.desktop.root && !event.overrideRedirect) this.track(event)
      return true
    }
    const candidate = this.pending.get(event.wid)
    if (!candidate) {
      if (event.name === 'FocusOut') this.lastBlur = { wid: event.wid, at: Date.now() }
      return false
    }
    if (event.name === 'DestroyNotify') this.pending.delete(event.wid)
    // Both events of a change come together; after a longer time another program had the focus in between.
    else if (event.name === 'FocusIn' && Date.now() - this.lastBlur.at < 100) {
      candidate.focusedAfter = this.lastBlur.wid
      if (candidate.withdrawn) this.returnFocus(candidate)
    } else if (event.name === 'FocusOut') candidate.focusedAfter = undefined
    else if (event.name === 'MapNotify') void this.onShown(event.wid, candidate)
    // If the window manager frames it before we listen to it, this is all we hear of its mapping.
    else if (event.name === 'ReparentNotify') void this.onShown(event.wid, candidate, true)
    else if (event.name === 'PropertyNotify') void this.recognize(event.wid)
    else if (event.name === 'ConfigureNotify') this.onPlaced(event, candidate)
    return true
  }

  private onPlaced({ wid, x, y, width }: XEvent, candidate: PendingWindow): void {
    candidate.width = width
    if (!candidate.held || x === offScreen) return
    candidate.at = [x, y]
    this.desktop.client.MoveWindow(wid, offScreen, offScreen)
  }

  private track({ wid, width }: XEvent): void {
    this.pending.set(wid, { width, at: [0, 0], held: false, unwanted: false })
    this.desktop.listen(wid)
    void this.recognize(wid)
    setTimeout(() => void this.recognize(wid, true), 10)
  }

  /** The browser's real windows have a WM_CLASS from the start; its prompts and notices have none. */
  private async recognize(wid: number, settled = false): Promise<void> {
    const [name, className] = (await this.desktop.text(wid, 'WM_CLASS')).split('\0')
    const candidate = this.pending.get(wid)
    if (!candidate) return
    // It also has small windows for the clipboard and the like, which go by this name.
    const isOurs = className === this.className && name !== 'chromium'
    // On a busy machine a real window can get its class so late that it was taken for a prompt.
    if (isOurs) candidate.unwanted = false
    if (candidate.held) return
    candidate.unwanted = settled && !className && Date.now() < this.hidePromptsUntil && this.isOfBrowser(wid)
    if (isOurs) this.lastOurs = wid
    if (isOurs || candidate.unwanted) this.hold(wid, candidate)
  }

  /** Override-redirect: the window manager neither frames nor focuses it. */
  private hold(wid: number, candidate: PendingWindow): void {
    candidate.held = true
    this.desktop.client.ChangeWindowAttributes(wid, { overrideRedirect: 1 })
    this.desktop.client.MoveWindow(wid, offScreen, offScreen)
    setTimeout(() => void this.mapIfStuck(wid, candidate), 3000).unref()
  }

  /** If Chromium had asked for the window to be mapped before it was held, the window manager drops that request. */
  private async mapIfStuck(wid: number, candidate: PendingWindow): Promise<void> {
    // Its first resize may have come before we listened to it.
    const { width } = await this.desktop.boundsOf(wid).catch(() => candidate)
    const isStuck = this.pending.has(wid) && !candidate.unwanted && this.expectedIndex(width) >= 0
    if (isStuck) this.desktop.client.MapWindow(wid)
  }

  /** The latest match, because an earlier window may have been closed before it got here. */
  private expectedIndex(width: number): number {
    // At a fractional scale Chromium rounds both edges outwards.
    return this.expected.findLastIndex(
      expected => expected.width === undefined || Math.abs(width / this.desktop.scale - expected.width) < 2,
    )
  }

  private async onShown(wid: number, candidate: PendingWindow, isFramed = false): Promise<void> {
    // While this process is busy, a window can be mapped before its class has been read.
    if (!candidate.held) await this.recognize(wid, true)
    // Moving it off the screen would leave the window manager's empty frame behind.
    if (candidate.unwanted && isFramed) return this.withdraw(wid, candidate)
    // Its first resize may have been missed as well.
    if (candidate.held) candidate.width = (await this.desktop.boundsOf(wid).catch(() => candidate)).width
    const { held, unwanted, width, at } = candidate
    if (unwanted || !this.pending.delete(wid) || !held) return
    this.withdraw(wid, candidate)
    await this.desktop.untilReleased(wid)
    this.desktop.client.ChangeWindowAttributes(wid, { overrideRedirect: 0 })
    let index = this.expectedIndex(width)
    // Its first resize may still be waiting at the window manager, which the mapping has bypassed.
    for (let tries = 0; index < 0 && this.expected.length > 0 && tries < 100; tries++) {
      await wait(50, undefined, { ref: false })
      index = this.expectedIndex((await this.desktop.boundsOf(wid).catch(() => candidate)).width)
    }
    if (index >= 0) this.expected.splice(index, 1)[0]!.found(wid)
    else this.showUnexpected(wid, at)
  }

  /** On a busy machine it may have taken the focus already, which the window manager does not return to an overlay. */
  private withdraw(wid: number, candidate: PendingWindow): void {
    this.returnFocus(candidate)
    this.desktop.withdraw(wid)
    candidate.withdrawn = true
  }

  private returnFocus({ focusedAfter }: PendingWindow): void {
    if (focusedAfter) this.desktop.client.SetInputFocus(focusedAfter, 2 /* revert to the parent */)
  }

  /** The window ids of one X client share their high bits. */
  private isOfBrowser(wid: number): boolean {
    const beginning = (number: number) => number & ~this.desktop.numberMask
    return beginning(wid) === beginning(this.lastOurs)
  }

  /** A window that the shell did not ask for, such as the developer tools, unless it is closed at once. */
  private showUnexpected(wid: number, [x, y]: [number, number]): void {
    setTimeout(() => {
      this.desktop.client.MoveWindow(wid, x, y)
      this.desktop.client.MapWindow(wid)
    }, 300)
  }
}
