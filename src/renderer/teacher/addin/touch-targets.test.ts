/*
 * Checks the folding with worked points: 3000 / 1.5 is 2000, less one width of 1920 leaves 80, and
 * -20 becomes 1900.
 */
import { expect, it } from 'vitest'
import { toWindowPoint } from './touch-targets'

it.for([
  ['on the display itself', 1, { x: 300, y: 200 }, { x: 300, y: 200 }],
  ['on a display to the right, at 150 %', 1.5, { x: 3000, y: 300 }, { x: 80, y: 200 }],
  ['on a display to the left and above', 1, { x: -20, y: -80 }, { x: 1900, y: 1000 }],
] as const)('maps a tap %s', ([, ratio, tap, point]) =>
  expect(toWindowPoint(tap, ratio, { width: 1920, height: 1080 })).toEqual(point),
)
