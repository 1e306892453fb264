/*
 * Checks a problem's way from the add-in's record to the editor and back: `formatProblem` reads
 * the fields of each type, `savedText` writes them as the add-in takes them, and `stepped` moves
 * points by halves. The tables compare with `toMatchObject`, so a row names only the fields it is
 * about.
 */
import type { AddinProblem } from '@/shared/records/addin'
import { expect, it } from 'vitest'
import { formatProblem, savedText, stepped } from './edited-problem'

/**
 * The record holds its blanks as JSON text, not as a list.
 */
const blanks = (...entries: object[]) => JSON.stringify(entries)
/**
 * `Score` is text here, so the 2 expected below shows that it is turned into a number.
 */
const blank = { Num: 1, Score: '2', Answers: ['a'] }

it.each([
  // Single choice
  [
    { type: 'MultipleChoice', score: 0, answer: 'B' },
    { score: 0.5, answer: 'B', hasRemark: false },
  ],
  [
    { type: 'MultipleChoice', score: '4' },
    { score: 4, answer: '' },
  ],
  [{ type: 'MultipleChoice', hasRemark: true }, { remark: '' }],
  // Multiple choice
  [
    { type: 'MultipleChoiceMA', answer: 'AC', halfscore: '1.5', halfScore: 3 },
    { answer: ['A', 'C'], halfScore: 1.5 },
  ],
  // Polls
  [
    { type: 'Polling', answer: '3' },
    { pollingCount: 3, anonymous: false },
  ],
  [
    { type: 'AnonymousPolling', answer: 'x', pollAnonymous: true, anonymous: false },
    { pollingCount: 1, anonymous: true },
  ],
  // Blanks
  [
    { type: 'FillBlank', orderInsensitive: 'true', blanks: '' },
    { orderInsensitive: false, blanks: [] },
  ],
  [
    {
      type: 'FillBlank',
      blanks: blanks({ ...blank, FuzzyMatch: 'True', CaseSensitive: 'no' }, { ...blank, FuzzyMatch: false }),
    },
    {
      blanks: [
        { Num: 1, Score: 2, Answers: ['a'], FuzzyMatch: true, CaseSensitive: false },
        { Num: 1, Score: 2, Answers: ['a'] },
      ],
    },
  ],
  // Short answers
  [
    { type: 'ShortAnswer', score: '' },
    { score: 0, voiceAllowed: false },
  ],
])('reads %j', (received, expected) => {
  // Rows may leave out `problemType`, because reading goes by `type` alone.
  expect(formatProblem({ problemType: 1, ...received } as AddinProblem)).toMatchObject(expected)
})

it('gives no record for one without a type, or with blanks that are no list', () => {
  // An empty type is turned down at once. '{' makes `JSON.parse` throw and '{}' has no `map`; both
  // errors are caught and end in null.
  for (const record of [
    { type: '' },
    { type: 'FillBlank', blanks: '{' },
    { type: 'FillBlank', blanks: '{}' },
  ]) {
    expect(formatProblem({ problemType: 4, ...record })).toBeNull()
  }
})

it.each([
  [
    { type: 'MultipleChoice', score: 0.3, answer: 'B' },
    { score: 0.5, answer: 'B' },
  ],
  [{ type: 'MultipleChoiceMA', problemType: 2, answer: 'CA' }, { answer: 'C,A' }],
  [
    { type: 'Polling', problemType: 3, answer: '' },
    { answer: '1', pollingCount: 1 },
  ],
  [
    { type: 'FillBlank', problemType: 4, blanks: blanks({ ...blank, FuzzyMatch: false }) },
    { answer: '', blanks: blanks({ ...blank, Score: 2 }) },
  ],
  [
    { type: 'ShortAnswer', problemType: 5, score: -1 },
    { answer: '', score: 0 },
  ],
])('saves %j', (received, expected) => {
  // Saving goes by `problemType`, so rows of other types must override the 1. A score of 0.3
  // survives the reading and is raised to 0.5 only by `savedText`.
  const problem = formatProblem({ problemType: 1, ...received } as AddinProblem)!
  expect(JSON.parse(savedText(problem))).toMatchObject(expected)
})

it.each([
  [2.3, -1, 1.8],
  [2.3, 1, 2.8],
  ['', 1, 0.5],
] as const)('steps from %s by %s to %s', (points, direction, expected) => {
  // 2.3 and one step up are 230 + 50 = 280 hundredths, so 2.8. An empty field counts as 0.
  expect(stepped(points, direction)).toBe(expected)
})
