/*
 * Checks how a slide's tags and shapes become a problem: the type comes from the slide's own
 * `LumoProblem` tag, while the same tag on a shape tells the shape's role. One test follows a full
 * multiple choice, a table covers the other types and the remarks, and the last one covers tags
 * that yield no problem.
 */
import type { DocumentShape, Tags } from '@/shared/cloud-document'
import { expect, it, vi } from 'vitest'
import { problemFromTags } from './problem-tags'

const shape = (LumoProblem: string, text?: string, more: Tags = {}): DocumentShape => ({
  tags: { LumoProblem, ...more },
  text,
})
/**
 * Only the keys are changed; the values keep their case. A shape without tags gets an empty
 * object.
 */
const capitals = (tags: Tags = {}) =>
  Object.fromEntries(Object.entries(tags).map(([key, value]) => [key.toUpperCase(), value]))

it('reads a multiple choice, also from keys in capitals', () => {
  // In floating point 2.3 * 100 is 229.99999999999997, so the expected 230 also guards against
  // cutting off the fraction. An empty half score counts as 0.
  const tags = { LumoProblem: 'MultipleChoiceMA', ProblemScore: '2.3', ProblemScore_Half: '' }
  const shapes = [
    shape('ProblemBody', '哪些是波？\r'),
    { ...shape('ProblemBullet', 'A\r', { LumoBullet: 'Correct' }), width: '40.9', height: 40, left: 10.5 },
    shape('ProblemBullet', 'B'),
    shape('ProblemBullet', 'C', { LumoBullet: 'Correct' }),
    { ...shape('ProblemSubmit'), width: 160, height: 40, left: 800, top: 600 },
    { text: 'no tags' },
  ]
  const problem = problemFromTags(tags, shapes)!

  expect(problem).toMatchObject({
    ...{ problemType: 2, body: '哪些是波？', answer: ['A', 'C'], hasRemark: false },
    ...{ Score: 2.3, score: 230, HalfScore: 0, halfScore: 0 },
    options: ['A', 'B', 'C'].map(key => ({ key, value: key })),
    submit: { width: 160, height: 40, left: 800, top: 600 },
  })
  // Sizes may be strings or numbers and lose their fraction: '40.9' becomes 40 and 10.5 becomes
  // 10. The missing `top` becomes 0, and the trailing carriage return is gone from the text.
  expect(problem.bullets![0]).toEqual({ label: 'A', Contents: 'A', width: 40, height: 40, left: 10, top: 0 })
  const loud = shapes.map(each => ({ ...each, tags: capitals(each.tags) }))
  expect(problemFromTags(capitals(tags), loud)).toEqual(problem)
})

const remarked = { LumoProblem: 'MultipleChoice', ProblemHasRemark: 'True', ProblemRemark: 'tag' }
/**
 * 0.29 * 100 is slightly below 29 in floating point, so truncating would give 28. The keys mix
 * capital and small initials.
 */
const ProblemBlank = '[{"Num":1,"Score":"0.29","Answers":["光"],"FuzzyMatch":false,"caseSensitive":true}]'

// `toString` is a name that plain objects inherit, so a careless lookup of the type in an object
// would find a function. Remark shapes win over the remark tag and are joined in order.
it.for<[string, Tags, DocumentShape[], object]>([
  ['a choice without a right answer', { LumoProblem: 'MultipleChoice' }, [], { problemType: 1 }],
  ['an unknown type', { LumoProblem: 'toString' }, [], {}],
  [
    'a poll',
    { LumoProblem: 'Polling' },
    [],
    { problemType: 3, answer: [], pollingCount: 1, anonymous: false },
  ],
  [
    'an anonymous poll',
    { LumoProblem: 'AnonymousPolling', AnonymousPolling: 'True' },
    [shape('PollingAnswer', '2')],
    { problemType: 3, answer: [], pollingCount: 2, anonymous: true },
  ],
  [
    'blanks',
    { LumoProblem: 'FillBlank', ProblemBlankOrder: 'True', ProblemBlank },
    [],
    {
      ...{ problemType: 4, answer: [], orderInsensitive: true },
      blanks: [{ num: 1, Score: 0.29, score: 29, answers: ['光'], fuzzyMatch: false, caseSensitive: true }],
    },
  ],
  ['a short answer', { LumoProblem: 'ShortAnswer' }, [], { problemType: 5, answer: [], voiceAllowed: false }],
  ['a remark in its tag', remarked, [], { problemType: 1, hasRemark: true, remark: 'tag' }],
  [
    'a remark in shapes',
    remarked,
    [shape('ProblemRemark', 'ab'), shape('ProblemRemark', 'cd')],
    { problemType: 1, hasRemark: true, remark: 'abcd' },
  ],
  ['a remark that is turned off', { ...remarked, ProblemHasRemark: '' }, [], { problemType: 1 }],
])('reads %s', ([, tags, shapes, expected]) => {
  // None of these cases has a body shape, so all expect the default body. A case overrides
  // `hasRemark` where it needs to.
  expect(problemFromTags(tags, shapes)).toEqual({ body: '题目内容', hasRemark: false, ...expected })
})

// No type at all, a blank problem without its blanks, and one whose blanks are cut-off JSON.
it.for<Tags>([{}, { LumoProblem: 'FillBlank' }, { LumoProblem: 'FillBlank', ProblemBlank: '[{' }])(
  'finds no problem in %j',
  tags => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    expect(problemFromTags(tags)).toBeUndefined()
  },
)
