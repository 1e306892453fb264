/*
 * Checks where the floating camera opens, folds and unfolds, also on a display with negative
 * coordinates.
 */
import { expect, it } from 'vitest'
import { avatarBounds, foldedBounds, unfoldedBounds } from './live-avatar-bounds'

it.each([0, -1920])('keeps the floating camera on a display at %i', left => {
  const display = { x: left, y: 0, width: 1920, height: 1080 }
  const at = (x: number, y: number, width: number, height = width) => ({ x: left + x, y, width, height })
  expect(avatarBounds(display)).toEqual(at(1761, 10, 154))
  expect(foldedBounds(at(-40, -30, 154), display)).toEqual(at(0, 0, 70, 28))
  // A camera of 154 doesn't fit at 1900, 1060, so it moves back to 1920 - 154 = 1766 and 1080 -
  // 154 = 926.
  expect(unfoldedBounds(at(1900, 1060, 70, 28), at(1761, 10, 154), display)).toEqual(at(1766, 926, 154))
})
