import type { Rectangle } from '@/shell'

/** The width of the director window while the lesson window is beside it. */
export const stripWidth = 356
const slideRatio = 0.5625

/** The lesson window at 16:9: on the `external` display if one is given, otherwise beside the strip. */
export function lessonBounds(
  workArea: Rectangle,
  external: Rectangle | undefined,
  titleBar: number,
): Rectangle {
  const area = external ?? workArea
  const corner = external ? { x: area.x + 1, y: area.y + 1 } : { x: area.x + stripWidth, y: area.y }
  const fullWidth = external ? area.width : area.width - stripWidth
  const fullHeight = Math.floor(fullWidth * slideRatio) + (external ? titleBar : 0)
  if (fullHeight <= area.height) return { ...corner, width: fullWidth, height: fullHeight }

  const height = area.height - titleBar
  const width = Math.floor(height / slideRatio)
  const indent = external ? Math.floor((area.width - width) / 2) : 0
  return { x: corner.x + indent, y: corner.y, width, height }
}
