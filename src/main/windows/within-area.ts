import type { Rectangle } from '@/shell'

export const isWithin = (area: Rectangle, { x, y, width, height }: Rectangle): boolean =>
  x >= area.x && y >= area.y && x + width <= area.x + area.width && y + height <= area.y + area.height

/** The same bounds if they lie within the area. Otherwise they are moved there, and are no larger than it. */
export function movedInto(area: Rectangle, bounds: Rectangle): Rectangle {
  const width = Math.min(bounds.width, area.width)
  const height = Math.min(bounds.height, area.height)
  return {
    x: Math.min(Math.max(bounds.x, area.x), area.x + area.width - width),
    y: Math.min(Math.max(bounds.y, area.y), area.y + area.height - height),
    width,
    height,
  }
}

export const centredIn = (
  area: Rectangle,
  { width, height }: Pick<Rectangle, 'width' | 'height'>,
): Rectangle => ({
  x: area.x + Math.round((area.width - width) / 2),
  y: area.y + Math.round((area.height - height) / 2),
  width,
  height,
})
