/*
 * Checks the clamping and rounding of a typed score, and that an unfinished "2." or empty text
 * stays.
 */
import { expect, it } from 'vitest'
import { correctedScore } from './review-score'

it.for([
  ['7', 5, '5'],
  ['-2', 5, '0'],
  ['2.56', 5, '2.6'],
  ['2.', 5, '2.'],
  ['', 5, ''],
  ['1', 0, '0'],
  ['2.25', 2.25, '2.25'],
] as const)('corrects "%s" out of %d to "%s"', ([typed, fullScore, corrected]) => {
  expect(correctedScore(typed, fullScore)).toBe(corrected)
})
