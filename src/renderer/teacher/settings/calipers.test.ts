import { expect, it } from 'vitest'
import { gearAt, gearOf } from './calipers'

it.each([
  [0, 0],
  [0.19, 0],
  [0.1951, 1],
  [0.2, 1],
  [0.79, 1],
  [0.8, 2],
  [1, 2],
])('a drag that ends at %d of the track chooses gear %i', (position, gear) => {
  expect(gearAt(position)).toBe(gear)
})

it('shows a speed that is none of the gears as medium', () => {
  expect([0.065, 0.095, 0.115, 0.1, undefined].map(gearOf)).toEqual([0, 1, 2, 1, 1])
})
