/*
 * Finds the display that holds the window's centre, so a window across two displays belongs to
 * one.
 */
import type { Display } from '@/shared/records/system'

/** The display on which this window lies. */
export function ownDisplay(displays: readonly Display[]): Display | undefined {
  const x = screenX + innerWidth / 2
  const y = screenY + innerHeight / 2
  // The right and bottom edges are excluded: with displays at 0 and 1920, a centre at 1920 is on
  // the second.
  return displays.find(
    ({ bounds }) =>
      x >= bounds.x && x < bounds.x + bounds.width && y >= bounds.y && y < bounds.y + bounds.height,
  )
}
