import { screen, type BrowserWindow, type BrowserWindowConstructorOptions } from '@/shell'
import { lumo } from '../lumo'

interface Room {
  /** The column's width. */
  width: number
  /** Where PowerPoint's window ends below. */
  bottom: number
}

/** The open windows at the right edge of the screen, the newest last, with the room that they need. */
const columns = new Map<BrowserWindow, Room>()

/** A column at the right edge of the primary display, as high as its work area. */
export function rightColumn(width: number): BrowserWindowConstructorOptions {
  const { bounds, workArea } = screen.getPrimaryDisplay()
  return { x: bounds.width - width, y: workArea.y, width, height: workArea.height, skipTaskbar: true }
}

/** Narrows the presentation program's window so that a column fits beside it, until the column has closed. */
export function makeRoomFor(
  win: BrowserWindow,
  width: number,
  bottom = screen.getPrimaryDisplay().bounds.height,
): void {
  columns.delete(win)
  columns.set(win, { width, bottom })
  placePowerpoint({ width, bottom })
  win.once('closed', () => {
    if (columns.delete(win)) placePowerpoint([...columns.values()].at(-1) ?? { width: 0, bottom })
  })
}

function placePowerpoint({ width, bottom }: Room): void {
  const { bounds, workArea } = screen.getPrimaryDisplay()
  lumo.macAddin?.resizePowerpoint(workArea.x, workArea.y, bounds.width - width, bottom)
}
