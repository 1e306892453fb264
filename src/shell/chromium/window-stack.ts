import type { Desktop } from './desktop'

export interface StackedWindow {
  readonly handle: number
  /** 0 is an ordinary window; the others are always on top. */
  readonly level: number
  /** It stays above this one, whatever their levels. */
  readonly parent?: StackedWindow
  fillsMonitor(): boolean
}

/**
 * Keeps our windows in the order of their levels. X knows only one layer for all that are always on top, and most window
 * managers put a full-screen window that has the focus above that layer. Only its transient windows stay above it,
 * so each of ours on top is made transient for the full-screen window under it, which can be another program's,
 * such as a slide show.
 */
export class WindowStack {
  private readonly owners = new Map<StackedWindow, number>()
  /** The handles of ours that are hidden or minimised. */
  private readonly away = new Set<number>()
  /** What had the focus last, without counting our windows on top. */
  private ground: StackedWindow = { handle: 0, level: 0, fillsMonitor: () => false }

  constructor(private readonly desktop: Desktop) {}

  async followFocus(): Promise<void> {
    const [wid = 0] = await this.desktop.numbers(this.desktop.root, '_NET_ACTIVE_WINDOW')
    const own = [...this.owners.keys()].find(({ handle }) => handle === wid)
    // For a moment the window manager still names one that has just gone, or already one that is coming back.
    if (wid === 0 || wid === this.ground.handle || this.away.has(wid) || own?.parent || own?.level) return
    this.ground = own ?? this.followOther(wid)
    this.arrange()
  }

  private followOther(handle: number): StackedWindow {
    let isFullScreen = false
    const measure = async () => {
      await this.giveToHolder(handle)
      const bounds = await this.desktop.boundsOf(handle).catch(() => undefined)
      isFullScreen = bounds !== undefined && this.desktop.fillsMonitor(bounds)
      this.arrange()
    }
    this.desktop.watch(handle, ({ name }) => {
      if (name === 'ConfigureNotify') void measure()
    })
    void measure()
    return { handle, level: 0, fillsMonitor: () => isFullScreen }
  }

  /**
   * Chromium's dialog for a file belongs to the window inside a holder. The window manager doesn't know that one, and
   * would leave the dialog below ours.
   */
  private async giveToHolder(dialog: number): Promise<void> {
    const [owner = 0] = await this.desktop.numbers(dialog, 'WM_TRANSIENT_FOR')
    const holder = this.desktop.holders.get(owner)
    if (holder) this.desktop.write(dialog, 'WM_TRANSIENT_FOR', 'WINDOW', [holder])
  }

  /** For a window that can be seen from now on; `map` shows it. */
  add(window: StackedWindow, map = () => {}): void {
    if (!this.owners.has(window)) this.owners.set(window, 0)
    this.own(window, this.ownerOf(window))
    map()
    this.arrange()
    // One that comes back may have got the focus before.
    if (this.away.delete(window.handle)) void this.followFocus()
  }

  /** Before it is hidden or minimised: a window manager minimises a window together with the one it is transient for. */
  remove(window: StackedWindow): void {
    if (!this.owners.has(window)) return
    if (!window.parent) this.own(window, 0)
    this.owners.delete(window)
    this.away.add(window.handle)
    this.arrange()
  }

  arrange(): void {
    for (const window of this.owners.keys()) this.own(window, this.ownerOf(window))
  }

  private ownerOf(window: StackedWindow): number {
    const { level, parent } = window
    if (parent) return parent.handle
    if (level === 0) return 0
    const fills = window.fillsMonitor()
    const below = [...this.owners.keys()]
      .filter(other => other.level > 0 && !other.parent && other.fillsMonitor())
      .filter(other => other.level < level || (other.level === level && !fills))
      .sort((a, b) => a.level - b.level)
      .at(-1)
    if (below) return below.handle
    return this.ground.level === 0 && this.ground.fillsMonitor() ? this.ground.handle : 0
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

  /** Above all others, except those of a higher level. */
  raise(window: StackedWindow): void {
    const higher = [...this.owners.keys()].filter(({ level }) => level > window.level)
    for (const { handle } of [window, ...higher.sort((a, b) => a.level - b.level)]) {
      this.desktop.ask(handle, '_NET_RESTACK_WINDOW', 2, 0, 0)
    }
  }
}
