/*
 * Checks where repeated steps of the hole and single steps of the lens stop.
 */
import { expect, it } from 'vitest'
import { nextDiameter, nextZoom } from './sizes'

it.for([
  ['wheel', 300, [120, 480]],
  ['pinch', 300, [220, 1480]],
  ['wheel', 1000, [120, 1000]],
  ['pinch', 120, [120, 1480]],
] as const)('the %s takes a hole of %i px as far as %j', ([input, start, range]) => {
  // A hundred steps of 20 outrun every range. From 300 the wheel stops at 120, since 100 itself is
  // excluded.
  const farthest = (grows: boolean) =>
    Array.from({ length: 100 }).reduce<number>(diameter => nextDiameter(diameter, input, grows), start)
  expect([farthest(false), farthest(true)]).toEqual(range)
})

it.for([
  [1.5, [1.5, 2]],
  [2, [1, 3]],
  [4, [3, 4]],
  [4.6, [3, 4.6]],
] as const)('the wheel takes the lens from %d to %j', ([zoom, expected]) => {
  expect([nextZoom(zoom, false), nextZoom(zoom, true)]).toEqual(expected)
})
