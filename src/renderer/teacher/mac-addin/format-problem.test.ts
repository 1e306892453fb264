/*
 * Gives formatProblem partial descriptions from the add-in and checks the listed fields of the
 * record, or that there is none.
 */
import type { AddinProblem } from '@/shared/records/addin'
import { expect, it, vi } from 'vitest'
import { formatProblem } from './format-problem'

/**
 * The add-in sends blanks as JSON text. 0.29 is a score that plain multiplication by 100 turns
 * into 28.999999999999996, so the expected 29 also checks the rounding.
 */
const blanks = (FuzzyMatch: unknown) => JSON.stringify([{ Num: 1, Score: 0.29, Answers: ['a'], FuzzyMatch }])

it.for<[Partial<AddinProblem>, object | undefined]>([
  [
    { type: 'MultipleChoiceMA', answer: 'AC', score: '0.29' },
    { answer: ['A', 'C'], Score: 0.29, score: 29 },
  ],
  [
    { type: 'Polling', answer: '3' },
    { problemType: 3, pollingCount: 3, answer: [] },
  ],
  [
    { type: 'AnonymousPolling', anonymous: true },
    { problemType: 3, pollingCount: 1, anonymous: true },
  ],
  [
    { type: 'FillBlank', orderInsensitive: 'True', blanks: blanks('yes') },
    { orderInsensitive: true, blanks: [{ num: 1, score: 29, fuzzyMatch: false, caseSensitive: false }] },
  ],
  [{ type: 'FillBlank', blanks: blanks(true) }, { blanks: [{ fuzzyMatch: true }] }],
  [{ type: 'FillBlank', blanks: 'no JSON' }, undefined],
  [{ answer: 'A' }, undefined],
])('formats %o', ([description, expected]) => {
  // The row with unreadable JSON makes formatProblem log an error, which would clutter the test
  // output.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const problem = formatProblem(description as AddinProblem)
  if (expected) expect(problem).toMatchObject(expected)
  else expect(problem).toBeUndefined()
})
