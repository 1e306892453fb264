import { screen, type BrowserWindow, type BrowserWindowConstructorOptions } from '@/shell'
import { lumo } from '../lumo'

interface Room {
  /** The column's width. */
  width: number
  /** Where PowerPoint's window ends below. */
  bottom: number
}

/** The open windows from the right edge of the screen to the left, with the room that they need. */
const columns = new Map<BrowserWindow, Room>()

/** A column at the right edge of the primary display, as high as its work area. */
export function rightColumn(width: number): BrowserWindowConstructorOptions {
  const { x, y, width: screenWidth, height } = screen.getPrimaryDisplay().workArea
  return { x: x + screenWidth - width, y, width, height, skipTaskbar: true }
}

/** Narrows the presentation program's window so that a column fits beside it, until the column has closed. */
export function makeRoomFor(
  win: BrowserWindow,
  width: number,
  bottom = screen.getPrimaryDisplay().bounds.height,
): void {
  if (!columns.has(win)) {
    win.once('closed', () => {
      columns.delete(win)
      arrange(bottom)
    })
  }
  columns.set(win, { width, bottom })
  arrange(bottom)
}

function arrange(bottom: number): void {
  const { x, y, width: screenWidth } = screen.getPrimaryDisplay().workArea
  let right = x + screenWidth
  for (const [win, { width }] of columns) win.setPosition((right -= width), y)
  lumo.macAddin?.resizePowerpoint(x, y, right, [...columns.values()].at(-1)?.bottom ?? bottom)
}
