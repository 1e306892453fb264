/** Finds what a tap has hit that went through the window. */

export interface Point {
  x: number
  y: number
}

/** Maps a point of the desktop, in physical pixels, onto the window's display, whichever display it was on. */
export function toWindowPoint(
  { x, y }: Point,
  ratio: number,
  display: { width: number; height: number },
): Point {
  const fold = (position: number, length: number) => (((position / ratio) % length) + length) % length
  return { x: fold(x, display.width), y: fold(y, display.height) }
}

/**
 * The elements with this class that contain the point, in page order. They are measured at the tap, so a panel that
 * has just opened or moved counts too.
 */
export function markedAt(mark: 'J_touch_btn' | 'J_not_through', { x, y }: Point): HTMLElement[] {
  return [...document.querySelectorAll<HTMLElement>(`.${mark}`)].filter(element => {
    const { left, right, top, bottom } = element.getBoundingClientRect()
    return (
      left < x && x < right && top < y && y < bottom && element.checkVisibility({ visibilityProperty: true })
    )
  })
}
