/*
 * Works out the places of the floating camera and its folded bar from plain rectangles, without
 * touching a window.
 */
import type { Rectangle } from '@/shell'
import { movedInto } from './within-area'

const side = 154
export const foldedSize = { width: 70, height: 28 }

/**
 * On a display 1920 wide at 0, x is 1920 - 154 - 5 = 1761.
 */
export const avatarBounds = (display: Rectangle): Rectangle => ({
  x: display.x + display.width - side - 5,
  y: display.y + 10,
  width: side,
  height: side,
})

/**
 * A camera dragged past the left and top edges, to -40, -30 on a display at 0, 0, leaves its bar
 * at 0, 0.
 */
export const foldedBounds = ({ x, y }: Rectangle, display: Rectangle): Rectangle => ({
  x: Math.max(x, display.x),
  y: Math.max(y, display.y),
  ...foldedSize,
})

/** The former size at the bar's place, moved back onto the display. */
export const unfoldedBounds = (bar: Rectangle, { width, height }: Rectangle, display: Rectangle): Rectangle =>
  movedInto(display, { x: bar.x, y: bar.y, width, height })
