/*
 * Keeps the state and place of another program's window by asking the X server again after its
 * events. The answers come later, so the monitor methods use the last measurement, and onChange
 * reports each new one.
 */
import type { Rectangle } from 'electron'
import type { Desktop } from './desktop'
import type { StackedWindow } from './window-stack'

/** Another program's ordinary window. */
export class OtherWindow implements StackedWindow {
  readonly level = 0
  isMinimized = false
  /** Undefined while it is hidden. A minimised window keeps its last ones. */
  private bounds?: Rectangle

  constructor(
    private readonly desktop: Desktop,
    readonly handle: number,
    private readonly onChange: () => void,
  ) {
    desktop.watch(handle, ({ name, atom }) => {
      // Other properties, such as a title, change neither state nor place.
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
    const [state] = await desktop.numbers(handle, 'WM_STATE')
    // In WM_STATE 3 means iconic and 1 normal; any other value, or none, clears the bounds.
    this.isMinimized = state === 3
    if (!this.isMinimized)
      this.bounds = state === 1 ? await desktop.boundsOf(handle).catch(() => undefined) : undefined
    this.onChange()
  }
}
