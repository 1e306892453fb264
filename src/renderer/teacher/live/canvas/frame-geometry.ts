import { liveCanvasHeight, liveCanvasWidth, liveViewportWidth } from '@/shared/constants'
import type { LiveRect } from '@/shared/records/live'

export const directions = [
  'east',
  'west',
  'north',
  'south',
  'north-west',
  'north-east',
  'south-east',
  'south-west',
] as const
export type Direction = (typeof directions)[number]

/** In canvas units. */
export interface Offset {
  dx: number
  dy: number
}

/** Centres the largest canvas box that fits into an area. `ratio` is its height divided by its width. */
export function fitCanvas(width: number, height: number, ratio: number) {
  return height / width > ratio
    ? { scale: width / liveViewportWidth, left: 0, top: (height - width * ratio) / 2 }
    : { scale: height / (liveViewportWidth * ratio), left: (width - height / ratio) / 2, top: 0 }
}

/** Where a moved shape ends up: inside the canvas. */
export function movedPosition({ top, left, width, height }: LiveRect, { dx, dy }: Offset) {
  return {
    top: Math.min(Math.max(top + dy, 0), liveCanvasHeight - height),
    left: Math.min(Math.max(left + dx, 0), liveCanvasWidth - width),
  }
}

/** The edges under the handle follow the pointer. One that crosses the opposite edge flips the rectangle. */
export function stretched(rect: LiveRect, direction: Direction, { dx, dy }: Offset): LiveRect {
  const [x1, y1, x2, y2] = [
    rect.left + (direction.includes('west') ? dx : 0),
    rect.top + (direction.includes('north') ? dy : 0),
    rect.left + rect.width + (direction.includes('east') ? dx : 0),
    rect.top + rect.height + (direction.includes('south') ? dy : 0),
  ]
  return {
    left: Math.min(x1, x2),
    top: Math.min(y1, y2),
    width: Math.abs(x2 - x1),
    height: Math.abs(y2 - y1),
  }
}

/** Where a resized shape ends up: cut off at the edges of the canvas. */
export function resizedRect(rect: LiveRect, direction: Direction, offset: Offset): LiveRect {
  const wanted = stretched(rect, direction, offset)
  const [left, width] = clampSpan(wanted.left, wanted.width, rect.left + rect.width, liveCanvasWidth)
  const [top, height] = clampSpan(wanted.top, wanted.height, rect.top + rect.height, liveCanvasHeight)
  return { width, height, top, left }
}

function clampSpan(start: number, size: number, oldEnd: number, limit: number): [number, number] {
  if (start < 0) return [0, Math.min(oldEnd, limit)]
  return size > limit ? [0, limit] : [start, Math.min(size, limit - start)]
}
