export const toolbarWidth = 362

const listHeight = 304

/** Where the text toolbar stands, in pixels from the slide's top-left corner, and how high its lists may be. */
export function placeToolbar(
  shape: { left: number; top: number },
  viewport: { width: number; height: number },
  scale: number,
) {
  const x = Math.min(shape.left * scale, viewport.width * scale - toolbarWidth)
  const y = shape.top * scale - 35
  const roomBelow = viewport.height * scale - y
  return { x, y, listHeight: roomBelow < 300 ? roomBelow + 50 : listHeight }
}
