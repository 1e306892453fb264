export interface Box {
  left: number
  top: number
  width: number
  height: number
}

/** The pointer's travel since the press, in slide units. */
export interface Offset {
  offsetX: number
  offsetY: number
}

export const sideAnchors = ['east', 'west', 'north', 'south'] as const
export const allAnchors = [...sideAnchors, 'north-west', 'north-east', 'south-east', 'south-west'] as const
export type Anchor = (typeof allAnchors)[number]

/** A box is never turned inside out: it could not be seen or selected again. */
const smallestSize = 1

/** The edges that the anchor names follow the pointer; the opposite ones stay. */
export function resized(
  { left, top, width, height }: Box,
  anchor: Anchor,
  { offsetX, offsetY }: Offset,
): Box {
  const box = { left, top, width, height }
  if (anchor.includes('east')) box.width = Math.max(smallestSize, width + offsetX)
  if (anchor.includes('south')) box.height = Math.max(smallestSize, height + offsetY)
  if (anchor.includes('west')) {
    box.width = Math.max(smallestSize, width - offsetX)
    box.left += width - box.width
  }
  if (anchor.includes('north')) {
    box.height = Math.max(smallestSize, height - offsetY)
    box.top += height - box.height
  }
  return box
}
