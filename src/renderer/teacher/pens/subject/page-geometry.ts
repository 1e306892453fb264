/** Where a student's page and its writing lie in a board. Lengths on the page are in its canvas's pixels. */
import type { Point } from '@/renderer/features/board/painter'
import type { PenPoint, StrokeEntry } from '@/shared/records/pens'

export interface Size {
  width: number
  height: number
}

const penUnitsPerPixel = 5
const maxMargin = 100
const maxFrameScale = 3

export const toPixels = (points: readonly PenPoint[]): Point[] =>
  points.map(({ x, y }) => ({ x: x / penUnitsPerPixel, y: y / penUnitsPerPixel }))

/** The strokes on a page since it was last cleared. */
export function strokesOn(pageSerial: string, log: readonly StrokeEntry[]): Point[][] {
  const entries = log.filter(entry => entry.pageSerial === pageSerial)
  return entries
    .slice(entries.findLastIndex(entry => entry.action === 'clear') + 1)
    .map(({ coords }) => toPixels(coords))
}

export const fitScale = (page: Size, board: Size): number =>
  Math.min(board.width / page.width, board.height / page.height)

/** The extent of the values with a margin, within the page. */
function span(values: number[], pageLength: number) {
  const min = values.reduce((least, value) => Math.min(least, value))
  const max = values.reduce((most, value) => Math.max(most, value))
  const margin = Math.min(maxMargin, 0.2 * (max - min))
  const [start, end] = [Math.max(0, min - margin), Math.min(pageLength, max + margin)]
  return { length: end - start, offCentre: (pageLength - start - end) / 2 }
}

/** The scale and the offset on screen that fill the board with the writing. Undefined if there is none to speak of. */
export function frameWriting(points: Point[], page: Size, board: Size) {
  if (points.length === 0) return undefined
  const across = span(
    points.map(({ x }) => x),
    page.width,
  )
  const down = span(
    points.map(({ y }) => y),
    page.height,
  )
  if (across.length < 1 && down.length < 1) return undefined
  const filling = fitScale({ width: across.length, height: down.length }, board)
  const scale = Math.min(maxFrameScale, Math.max(filling, fitScale(page, board)))
  return { scale, x: across.offCentre * scale, y: down.offCentre * scale }
}
