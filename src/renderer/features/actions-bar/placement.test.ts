/*
 * Checks how far the bar can be moved and when its menus change sides, for a 400 by 80 bar in a
 * 1000 by 800 window: 300 to either side, 720 upwards.
 */
import { expect, it } from 'vitest'
import { clampOffset, positionOf } from './placement'

const bar = { width: 400, height: 80 }
const space = { width: 1000, height: 800 }

it.each([
  [
    { x: 120, y: -300 },
    { x: 120, y: -300 },
  ],
  [
    { x: -5000, y: -5000 },
    { x: -300, y: -720 },
  ],
  [
    { x: 5000, y: 40 },
    { x: 300, y: 0 },
  ],
])('keeps the bar in the window: %o', (wanted, offset) =>
  expect(clampOffset(wanted, bar, space)).toEqual(offset),
)

it('opens the menus below once they no longer fit above', () => {
  // 800 - 520 leaves exactly the 280 that a menu needs; one pixel less flips the position.
  expect([-520, -521].map(y => positionOf({ x: 0, y }, space))).toEqual(['bottom', 'top'])
})
