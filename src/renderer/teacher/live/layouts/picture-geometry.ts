import { liveCanvasHeight, liveCanvasWidth } from '@/shared/constants'
import type { Dimensions } from '@/shared/live-engine'
import type { LiveShape } from '@/shared/records/live'

/** A picture shape's size: the natural one, or scaled down to just inside the box. */
export function fitPicture(
  natural: Dimensions,
  box: Dimensions,
): Dimensions & { oWidth: number; oHeight: number } {
  const original = { oWidth: natural.width, oHeight: natural.height }
  if (natural.width <= box.width && natural.height <= box.height) return { ...natural, ...original }
  const aspect = natural.width / natural.height
  return aspect >= box.width / box.height
    ? { width: box.width - 1, height: (box.width - 1) / aspect, ...original }
    : { width: (box.height - 1) * aspect, height: box.height - 1, ...original }
}

/** The engine takes a position as a fraction of the free range: 0 is the left or top edge, 1 the opposite one. */
function fraction(offset: number, size: number, canvasSize: number): number {
  const free = canvasSize - size
  return Math.min(1, offset / (free > 1 ? free : canvasSize))
}

/** Where the engine draws a picture, which keeps its proportions inside its frame. Undefined if it is invalid. */
export function watermarkGeometry(shape: LiveShape, outputWidth: number) {
  const { left, top, width, height, oWidth = width, oHeight = height } = shape
  const x = fraction(left, width, liveCanvasWidth)
  const y = fraction(top, height, liveCanvasHeight)
  const zoom = Math.min(width / oWidth, height / oHeight)
  const scale = Math.min(1, zoom * (outputWidth / liveCanvasWidth))
  return x >= 0 && y >= 0 && scale >= 0 ? { x, y, scale } : undefined
}
