/*
 * Sweeps 0 to 100 points in hundredths, then tries one truncation.
 */
import { expect, it } from 'vitest'
import { hundredths } from './score'

it('gives exact hundredths and drops smaller fractions', () => {
  for (let n = 0; n <= 10_000; n++) expect(hundredths(n / 100)).toBe(n)
  expect(hundredths(0.299)).toBe(29)
})
