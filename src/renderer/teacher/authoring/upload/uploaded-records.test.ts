/*
 * Converts the same exported slides with `deckRecord` and `paperRecord`, then checks what a
 * problem becomes for several types. Partial matches cover the values; stricter checks on keys and
 * on the JSON text cover what has to be absent.
 */
import type { AddinProblem, LibsShape } from '@/shared/records/addin'
import { expect, it } from 'vitest'
import { deckRecord, paperRecord } from './uploaded-records'

const sender = { UserID: 7, Auth: 'session' }
const size = { Width: 960, Height: 540 }
const shape: LibsShape = {
  ...{ ID: 2, Top: 1, Left: 2, Width: 3, Height: 4, URL: 'https://files/a', LocalPath: '/Users/lin/a.png' },
  ShapeEffects: [{ EffectType: 'fade' }],
}
const submit = { top: 1, left: 2, width: 3, height: 4 }

it('makes a deck and a paper of the same slides', () => {
  // The first slide fills every branch; the second has no background, problem or shapes, and so
  // shows the defaults.
  const Slides = [
    {
      ...{ SlideID: 256, SlideIndex: 1, LayoutIndex: 2, MasterIndex: 1, Cover: 'https://files/cover' },
      Background: { Type: 'FillPicture', Data: 'https://files/b', LocalPath: '/Users/lin/b.png' },
      Problem: { type: 'ShortAnswer', problemType: 'ShortAnswer', submit },
      Shapes: [shape],
    },
    { SlideIndex: 2, LayoutIndex: -1, MasterIndex: 1 },
  ]
  const deck = deckRecord({ Title: 'a', ...size, Masters: [{}], Slides }, sender)
  expect(deck).toMatchObject({ ...sender, Title: 'a', Masters: [{ Shapes: [], Layouts: [{ Shapes: [] }] }] })
  expect(deck.Slides[0]).toMatchObject({
    ...{
      ...size,
      LayoutIndex: 2,
      MasterIndex: 1,
      Background: { Type: 'FillPicture', Data: 'https://files/b' },
    },
    Problem: { Submit: { Top: 1, Left: 2, Width: 3, Height: 4 } },
    Shapes: [{ ID: 2, URL: 'https://files/a', ShapeEffects: [{ EffectType: 'fade' }] }],
  })
  // The `MasterIndex` is gone too, because a `LayoutIndex` of -1 drops both. `toEqual` ignores the
  // undefined `SlideID`.
  expect(deck.Slides[1]).toEqual({
    ...{ SlideIndex: 2, ...size, Background: { Type: 'FillSolid', Data: 'White', Transparency: 0 } },
  })
  expect(JSON.stringify(deck)).not.toContain('/Users/lin')

  const paper = paperRecord({ Title: 'a', ...size, Slides }, sender)
  expect(paper).not.toHaveProperty('Masters')
  // The second slide stays as an empty object, so the paper's slides keep the positions that they
  // have in the deck.
  expect(paper.Slides.map(slide => Object.keys(slide))).toEqual([['Problem', 'Shapes'], []])
  expect(JSON.stringify(paper)).not.toMatch(/ShapeEffects|Submit|Users/)
})

// Scores arrive as text: '0.5' becomes 0.5, and 'x', which `Number` turns into NaN, becomes 0. Of
// the last two remarks, `isHtml` takes just the second for markup, so the first keeps its sign and
// its line break.
it.for<[Partial<AddinProblem>, object]>([
  [
    { type: 'MultipleChoiceMA', answer: 'AC', score: '2', halfScore: '0.5' },
    { Answer: 'AC', Score: 2, HalfScore: 0.5, HasRemark: false, from: 0 },
  ],
  [
    { type: 'Polling', anonymous: true, bullets: [{ label: 'A', ...submit }] },
    { Type: 'AnonymousPolling', IsAnonymous: true, Bullets: [{ Label: 'A', Top: 1, Width: 3 }] },
  ],
  [
    { type: 'FillBlank', score: 'x', orderInsensitive: 'False', blanks: '[{"Num":1}]' },
    { Score: 0, OrderInsensitive: false, Blanks: [{ Num: 1 }] },
  ],
  [
    { type: 'ShortAnswer', hasRemark: true, remark: '1 < 2\nx' },
    { Remark: '1 < 2\nx', VoiceAllowed: false },
  ],
  [
    { type: 'ShortAnswer', hasRemark: true, remark: '<b>1</b>\n&' },
    { Remark: '&#60;b&#62;1&#60;/b&#62;<br>&#38;' },
  ],
])('describes the problem %o', ([problem, expected]) => {
  const Slides = [{ Problem: problem as AddinProblem }]
  // `problemOf` is reached through a paper, so `Submit` plays no part here.
  expect(paperRecord({ Slides }, sender).Slides[0]!.Problem).toMatchObject(expected)
})
