import { screen, type BrowserWindow, type BrowserWindowConstructorOptions } from '@/shell'
import { lumo } from '../lumo'

/** The open windows at the right edge of the screen, the newest last, with their widths. */
const columns = new Map<BrowserWindow, number>()

/** A column at the right edge of the primary display, as high as its work area. */
export function rightColumn(width: number): BrowserWindowConstructorOptions {
  const { bounds, workArea } = screen.getPrimaryDisplay()
  return { x: bounds.width - width, y: workArea.y, width, height: workArea.height, skipTaskbar: true }
}

/** Narrows the presentation program's window so that a column fits beside it, until the column has closed. */
export function makeRoomFor(win: BrowserWindow, width: number): void {
  columns.delete(win)
  columns.set(win, width)
  placePowerpoint()
  win.once('closed', () => {
    if (columns.delete(win)) placePowerpoint()
  })
}

function placePowerpoint(): void {
  const { bounds, workArea } = screen.getPrimaryDisplay()
  const taken = [...columns.values()].at(-1) ?? 0
  lumo.macAddin?.resizePowerpoint(workArea.x, workArea.y, bounds.width - taken, bounds.height)
}
