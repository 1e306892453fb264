import type { Rectangle } from 'electron'
import type { Desktop } from './desktop'
import type { StackedWindow } from './window-stack'

/** Another program's ordinary window, or a dialog that Chromium has opened by itself. */
export class OtherWindow implements StackedWindow {
  readonly level = 0
  isMinimized = false
  closedOver?: number
  /** Undefined while it is hidden. A minimised window keeps its last ones. */
  private bounds?: Rectangle
  /** What it is a dialog of. */
  private owner?: number

  constructor(
    private readonly desktop: Desktop,
    readonly handle: number,
    private readonly onChange: () => void,
  ) {
    desktop.watch(handle, ({ name, atom }) => {
      if (name !== 'PropertyNotify' || atom === desktop.atoms.WM_STATE) void this.measure()
    })
    void this.measure()
  }

  monitor(): Rectangle | undefined {
    return this.bounds && this.desktop.monitorOf(this.bounds)
  }

  fillsMonitor(): boolean {
    return this.bounds !== undefined && this.desktop.fillsMonitor(this.bounds)
  }

  private async measure(): Promise<void> {
    const { desktop, handle } = this
    await this.findOwner()
    const [state] = await desktop.numbers(handle, 'WM_STATE')
    this.isMinimized = state === 3
    this.closedOver = state ? undefined : this.owner
    if (!this.isMinimized)
      this.bounds = state === 1 ? await desktop.boundsOf(handle).catch(() => undefined) : undefined
    this.onChange()
  }

  /**
   * Chromium's dialog for a file belongs to the window inside a holder. The window manager doesn't know that one, and
   * would leave the dialog below ours.
   */
  private async findOwner(): Promise<void> {
    const [owner] = await this.desktop.numbers(this.handle, 'WM_TRANSIENT_FOR')
    if (!owner) return // it has closed, or is no dialog
    const holder = this.desktop.holders.get(owner)
    if (holder) this.desktop.write(this.handle, 'WM_TRANSIENT_FOR', 'WINDOW', [holder])
    this.owner = holder ?? owner
  }
}
