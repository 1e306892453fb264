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

/** The control or panel on top at this point. It is looked up at the tap, so one that has just opened or moved counts. */
export function touchTargetAt({ x, y }: Point): { button?: HTMLElement | null; isOnPanel: boolean } {
  const element = document.elementFromPoint(x, y)
  const button = element?.closest<HTMLElement>('.J_touch_btn')
  return { button, isOnPanel: Boolean(element?.closest('.J_not_through')) }
}
