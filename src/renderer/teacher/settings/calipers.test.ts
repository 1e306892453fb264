/*
 * Checks how slider positions and stored speeds map to steps, especially at the borders.
 */
import { expect, it } from 'vitest'
import { stepAt, stepOf } from './calipers'

// 0.1951 is rounded to 0.2 before the comparison, so it already chooses step 1.
it.each([
  [0, 0],
  [0.19, 0],
  [0.1951, 1],
  [0.2, 1],
  [0.79, 1],
  [0.8, 2],
  [1, 2],
])('a drag that ends at %d of the track chooses step %i', (position, step) => {
  expect(stepAt(position)).toBe(step)
})

it('shows a speed that is none of the steps as medium', () => {
  expect([0.065, 0.095, 0.115, 0.1, undefined].map(stepOf)).toEqual([0, 1, 2, 1, 1])
})
