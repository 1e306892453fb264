/*
 * Checks the scaling of word weights and the limits at each word count where the range changes.
 */
import { expect, it } from 'vitest'
import { weigh } from './word-weights'

const weights = (counts: number[]) =>
  weigh(counts.map(num => ({ word: 'w', num }))).map(([, weight]) => weight)

// The weights before clamping are 30, 26.25, 11.25 and 3.75; fractions are cut off and the last is
// raised to 10.
it('weighs words against the first one', () => {
  expect(weights([8, 7, 3, 1])).toEqual([30, 26, 11, 10])
})

it.for([
  [30, 30, 10],
  [31, 25, 10],
  [51, 20, 7],
  [81, 10, 3],
] as const)('%i words weigh from %i down to %i', ([words, largest, smallest]) => {
  const all = weights([100, ...Array<number>(words - 1).fill(1)])
  expect([all[0], all.at(-1)]).toEqual([largest, smallest])
})
