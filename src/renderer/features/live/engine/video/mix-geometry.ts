import type { Dimensions, MixRegion } from '@/shared/live-engine'

export interface Box extends Dimensions {
  x: number
  y: number
}

/** Whole pixels keep text sharp and drawing fast. */
const rounded = ({ x, y, width, height }: Box): Box => ({
  x: Math.round(x),
  y: Math.round(y),
  width: Math.max(Math.round(width), 1),
  height: Math.max(Math.round(height), 1),
})

export const regionBox = (region: MixRegion, factor: number): Box =>
  rounded({
    x: region.layout_x * factor,
    y: region.layout_y * factor,
    width: region.layout_w * factor,
    height: region.layout_h * factor,
  })

/** The largest box of the picture's proportions in the middle of the box. It leaves no hairline gap. */
export function fitted(picture: Dimensions, box: Box): Box {
  const scale = Math.min(box.width / picture.width, box.height / picture.height)
  const width = picture.width * scale
  const height = picture.height * scale
  if (box.width - width <= 2 && box.height - height <= 2) return box
  return rounded({ x: box.x + (box.width - width) / 2, y: box.y + (box.height - height) / 2, width, height })
}

/** The part of the picture that fills the box. */
export const cropped = (picture: Dimensions, box: Dimensions): Box =>
  fitted(box, { x: 0, y: 0, width: picture.width, height: picture.height })

export interface Placement {
  /** Fractions of the range in which the picture can move. */
  x: number
  y: number
  /** Pixels of the output for one of the picture. */
  scale: number
}

export function watermarkBox(picture: Dimensions, { x, y, scale }: Placement, output: Dimensions): Box {
  const width = picture.width * scale
  const height = picture.height * scale
  return rounded({ x: x * (output.width - width), y: y * (output.height - height), width, height })
}
