/*
 * Checks when the tip is due, using a storage that keeps a single value in memory.
 */
import { expect, it } from 'vitest'
import { claimModelTip } from './model-tip'

function storageWith(value: string | null) {
  return { getItem: () => value, setItem: (_key: string, next: string) => void (value = next) }
}

it('is due once in each of the first three lessons', () => {
  const storage = storageWith(null)
  const due = [1, '1', 2, 3, 4].map(lessonId => claimModelTip(lessonId, storage))
  expect(due).toEqual([true, false, true, true, false])
})

// `{` fails to parse. The other two do parse, but aren't lists, and using them as one throws; all
// three end in the same `catch`.
it.for(['{', '{}', 'null'])('is not due when the storage holds %s', stored => {
  expect(claimModelTip(1, storageWith(stored))).toBe(false)
})
