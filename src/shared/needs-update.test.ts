/*
 * Checks version comparison, including versions with unequal numbers of parts.
 */
import { expect, it } from 'vitest'
import { needsUpdate } from './needs-update'

// Parts compare as numbers: 10 exceeds 9, though text would sort it first.
it.each([
  ['6.10.0', '6.9.3', true],
  ['6.3', '6.2.9', true],
  ['6.2.2', '6.2.2', false],
  ['6.2', '6.2.1', false],
  ['6.2.2.1', '6.2.2', false],
  ['6.1.9', '6.2.0', false],
  ['', '6.2.2', false],
  ['6.2.2', '0.0.0', true],
])('%s offered to %s: %s', (remote, local, expected) => {
  expect(needsUpdate(remote, local)).toBe(expected)
})
