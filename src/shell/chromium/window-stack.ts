import type { Rectangle } from 'electron'
import type { Desktop } from './desktop'
import { OtherWindow } from './other-window'

export interface StackedWindow {
  readonly handle: number
  /** 0 is an ordinary window; the others are always on top. */
  readonly level: number
  /** It stays above this one, whatever their levels. */
  readonly parent?: StackedWindow
  /** The task bar has it, so the user can switch to it. */
  readonly isListed?: boolean
  readonly isMinimized?: boolean
  monitor(): Rectangle | undefined
  fillsMonitor(): boolean
  /** Whether the window manager keeps it above all ordinary windows. */
  setAbove?(on: boolean): void
}

/**
 * Keeps our windows in the order of their levels. X knows only one layer for all that are always on top, and most window
 * managers put a full-screen window that has the focus above that layer. Only its transient windows stay above it,
 * so each of ours on top is made transient for the full-screen window under it on its monitor, wherever the focus is.
 * That can be another program's, such as a slide show.
 */
export class WindowStack {
  /** Among those of one level, the one that was shown or raised last is the last here, and on top. */
  private readonly owners = new Map<StackedWindow, number>()
  /** The handles of ours that the client has hidden or minimised, or not shown yet. */
  private readonly away = new Set<number>()
  /** What has had the focus, the latest last, without counting our windows on top. */
  private ground: StackedWindow[] = []
  private lastWrongOrder = ''

  constructor(private readonly desktop: Desktop) {}

  async followFocus(): Promise<void> {
    const [wid = 0] = await this.desktop.numbers(this.desktop.root, '_NET_ACTIVE_WINDOW')
    const own = [...this.owners.keys()].find(({ handle }) => handle === wid)
    // For a moment the window manager still names one that has just gone, or already one that is coming back.
    if (wid === 0 || wid === this.ground.at(-1)?.handle || this.away.has(wid) || own?.parent || own?.level)
      return
    this.bringForward(own ?? new OtherWindow(this.desktop, wid, () => this.arrange()))
  }

  /** For a program on Wayland. X knows neither its window nor, if there are several monitors, where it is. */
  followWaylandFocus(): void {
    const monitor = () => this.desktop.onlyMonitor()
    this.bringForward({ handle: 0, level: 0, monitor, fillsMonitor: () => false })
  }

  private bringForward(window: StackedWindow): void {
    this.ground = [...this.ground.filter(({ handle }) => handle !== window.handle), window]
    this.arrange()
  }

  /**
   * For a window that can be seen from now on, once the window manager has it. GNOME would count one that had an owner
   * before as part of the owner's program, such as PowerPoint, also for Alt+Tab.
   */
  add(window: StackedWindow): void {
    // One that comes back may have got the focus before.
    if (this.away.delete(window.handle)) void this.followFocus()
    if (!this.owners.has(window)) this.owners.set(window, 0)
    this.arrange()
  }

  /** Before it is hidden or minimised: a window manager minimises a window together with the one it is transient for. */
  remove(window: StackedWindow): void {
    this.away.add(window.handle)
    if (!this.owners.has(window)) return
    if (!window.parent) this.own(window, 0)
    this.owners.delete(window)
    this.arrange()
  }

  /** A window manager minimises a window together with its owner and brings them back together, if it still knows them. */
  arrange(): void {
    const ours = this.fromBottomUp()
    const minimized = [...this.ground, ...ours].filter(({ isMinimized }) => isMinimized)
    for (const window of ours) {
      const owner = this.owners.get(window)
      // It tells of one after the other.
      if (minimized.some(({ handle }) => handle === window.handle || handle === owner)) continue
      this.own(window, this.ownerOf(window))
      // GNOME opens a new program behind the slide show if such a window would cover it, even a see-through one.
      window.setAbove?.(window.level > 0 && !this.owners.get(window))
    }
  }

  private ownerOf(window: StackedWindow): number {
    const { level, parent } = window
    if (parent) return parent.handle
    if (level === 0) return 0
    const ours = this.fromBottomUp()
    const onTop = ours
      .slice(0, ours.indexOf(window))
      .filter(one => one.level > 0 && !one.parent && one.fillsMonitor() && one.monitor() === window.monitor())
    const below = [...this.groundOf(window), ...onTop].findLast(({ isMinimized }) => !isMinimized)
    return below?.fillsMonitor() ? below.handle : 0
  }

  private fromBottomUp(): StackedWindow[] {
    return [...this.owners.keys()].sort((a, b) => a.level - b.level)
  }

  /** What is not on top on the same monitor, from the bottom up. */
  private groundOf(window: StackedWindow): StackedWindow[] {
    return this.ground.filter(
      one => one.level === 0 && !this.away.has(one.handle) && one.monitor() === window.monitor(),
    )
  }

  private own(window: StackedWindow, owner: number): void {
    if (this.owners.get(window) === owner) return
    this.owners.set(window, owner)
    this.tellOwner(window, owner)
  }

  private tellOwner({ handle }: StackedWindow, owner: number): void {
    const { client, atoms } = this.desktop
    if (owner) this.desktop.write(handle, 'WM_TRANSIENT_FOR', 'WINDOW', [owner])
    else client.DeleteProperty(handle, atoms.WM_TRANSIENT_FOR)
    // Openbox forgets which windows are transient for one whose own owner changes.
    for (const [other, itsOwner] of this.owners) if (itsOwner === handle) this.tellOwner(other, itsOwner)
  }

  /** The window manager raises what is clicked also above those of a higher level that are not transient for it. */
  async keepLevels(): Promise<void> {
    const order = await this.desktop.numbers(this.desktop.root, '_NET_CLIENT_LIST_STACKING')
    const place = ({ handle }: StackedWindow) => order.indexOf(handle)
    const onTop = this.fromBottomUp().filter(window => window.level > 0 && place(window) >= 0)
    const covered = onTop.filter(window => {
      const isLower = (other: StackedWindow) =>
        other.level < window.level && this.owners.get(other) === this.owners.get(window)
      return onTop.some(other => isLower(other) && place(other) > place(window))
    })
    // What the window manager refuses, as above one in full screen, it reports as a new order all the same, without end.
    const found = covered.length > 0 ? [...order, ...onTop.map(window => window.fillsMonitor())].join() : ''
    if (found === this.lastWrongOrder) return
    this.lastWrongOrder = found
    for (const window of covered) this.restack(window)
  }

  private restack({ handle }: StackedWindow): void {
    this.desktop.ask(handle, '_NET_RESTACK_WINDOW', 2, 0, 0)
  }

  /** Above all others, except those of a higher level. Who switches to a lesson gets the slide show under it as well. */
  async raise(window: StackedWindow): Promise<void> {
    const owner = this.owners.get(window)
    if (owner !== undefined) {
      this.owners.delete(window)
      this.owners.set(window, owner)
      this.arrange()
    }
    const isLesson = window.level > 0 && window.isListed && window.fillsMonitor()
    const shows = isLesson ? this.groundOf(window).filter(one => one.fillsMonitor()) : []
    // If all are minimised, the last one is just coming back with the lesson.
    const show = shows.findLast(({ isMinimized }) => !isMinimized) ?? shows.at(-1)
    // A click on its buttons can be meant for the program that has covered the show, such as one for the spotlight.
    if (show && !(await this.desktop.isMousePressed())) this.bringForward(show)
    this.restack(window)
  }
}
