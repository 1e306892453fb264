/*
 * Pins the edge cases of entering a custom limit.
 */
import { expect, it } from 'vitest'
import { stepSeconds, typedNumber } from './time-limits'

it('keeps a custom limit in range', () => {
  expect(['120', '-5', '7.6', 'x'].map(text => typedNumber(text, 99))).toEqual([99, 0, 8, 0])
  // 3 stops at 0 before it can wrap, and 54 goes to 59.
  expect([stepSeconds(3, -1), stepSeconds(0, -1), stepSeconds(55, 1), stepSeconds(54, 1)]).toEqual([
    0, 55, 0, 59,
  ])
})
