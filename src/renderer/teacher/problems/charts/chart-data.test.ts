/*
 * Checks the rounding of rates, the marking of choice rows and the choice and order of fill-in
 * rows.
 */
import { expect, it } from 'vitest'
import { blankRows, choiceRows, formatRate, type BlankChart } from './chart-data'

it('rounds percentages half up', () => {
  // 1 of 8 is 12.5 and 29 of 200 is 14.5, and both go up. An empty class gives 0 instead of a
  // division by zero.
  const rates = [
    formatRate(29, 100),
    formatRate(2, 3),
    formatRate(1, 8),
    formatRate(29, 200),
    formatRate(0, 0),
  ]
  expect(rates).toEqual([29, 67, 13, 15, 0])
})

it.for([
  { problemtype: 'SingleChoice', showAnswer: false, expected: ['grey', 'grey'] },
  { problemtype: 'SingleChoice', showAnswer: true, expected: ['grey', 'blue ratio'] },
  { problemtype: 'MultipleChoiceMA', showAnswer: true, expected: ['green ratio', 'grey', 'blue'] },
  { problemtype: 'Polling', showAnswer: true, expected: ['blue', 'blue'] },
] as const)('marks $problemtype with showAnswer $showAnswer', ({ expected, ...chart }) => {
  // Two bars with B right. MultipleChoiceMA expects three rows because the all-correct one is put
  // in front.
  const graph = [...'AB'].map(label => ({ label, count: 1, isRight: label === 'B' }))
  const rows = choiceRows({ ...chart, graph, members: 2, total: 2, maRightCount: 1 })
  expect(rows.map(({ tone, showsRatio }) => tone + (showsRatio ? ' ratio' : ''))).toEqual(expected)
})

const chart: BlankChart = {
  members: 9,
  total: 9,
  correctNum: 0,
  graph: [
    { label: 'one', count: 0 },
    { label: 'two', count: 3 },
  ],
  blankDetail: { 0: [{ label: 'x', count: 2 }], 1: [{ label: 'y', count: 5 }] },
  orderInsensitive: false,
  showAnswer: false,
  curTab: -1,
}

// For blank 1 the hidden view sorts by count, y with 5 before two with 3, while the shown answer
// puts two first. The pooled view reads only the details under 0, so y is missing, and a count of
// 0 drops one while the answer is hidden.
it.for<[Partial<BlankChart>, string]>([
  [{}, 'one two'],
  [{ curTab: 0 }, 'x'],
  [{ curTab: 1 }, 'y two'],
  [{ curTab: 1, showAnswer: true }, 'two y'],
  [{ curTab: 2 }, ''],
  [{ orderInsensitive: true }, 'two x'],
  [{ orderInsensitive: true, showAnswer: true }, 'two one x'],
  [{ graph: [] }, ''],
])('lists the blanks for %j', ([changes, expected]) => {
  const labels = blankRows({ ...chart, ...changes }).map(({ label }) => label)
  expect(labels.join(' ')).toBe(expected)
})
