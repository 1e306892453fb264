/*
 * Checks how a deck's problems and slides are mapped to the service's records. The expectations go
 * through `toMatchObject`, so fields that a case doesn't list are not compared.
 */
import type { DeckProblem } from '@/shared/records/collection'
import { expect, it } from 'vitest'
import { presentationOf, problemOf } from './deck-presentation'

const box = { Left: 1, Top: 2, Width: 3, Height: 4 }
const text = (...lines: string[]) => ({
  ...box,
  Paragraphs: [{ Bound: box, Lines: lines.map(Html => ({ Bound: box, Html })) }],
})

// The scores are chosen for their rounding: in floating point 1.15, 0.29 and 0.57 times 100 each
// fall just short of a whole number, so cutting off the decimals would give 114 instead of 115.
it.for<[DeckProblem, object]>([
  [
    {
      Type: 'MultipleChoiceMA',
      Answer: 'AC',
      Score: 1.15,
      HalfScore: 0.29,
      Bullets: [{ ...box, Label: 'A', Contents: [text('x', 'y')] }],
    },
    {
      problemType: 2,
      answer: ['A', 'C'],
      score: 115,
      halfScore: 29,
      options: [{ key: 'A', value: 'xy' }],
      body: '题目内容',
    },
  ],
  [
    { Type: 'FillBlank', Answer: '2;0.5', Blanks: [{ Num: 1, Score: 0.57, Answers: ['2'] }] },
    { answer: ['2', '0.5'], Score: 0, blanks: [{ num: 1, score: 57, answers: ['2'] }] },
  ],
  [
    { Type: 'AnonymousPolling', Answer: '2', Anonymous: true },
    { problemType: 3, answer: [], pollingCount: 2, anonymous: true },
  ],
  [
    { Type: 'ShortAnswer', VoiceAllowed: true, RemarkRich: { Shapes: [{ URL: 'a', ID: 1, FontSize: 2 }] } },
    { VoiceAllowed: true, remarkRich: { shapes: [{ url: 'a', id: 1, fontSize: 2 }] } },
  ],
])('maps the problem %o', ([problem, expected]) => expect(problemOf(problem)).toMatchObject(expected))

it('takes the library’s own media in place of the stored step pictures', () => {
  const Covers = [{ SlideID: 1, key: 'k', cover: 'c', step: 0 }]
  const slide = (URL: string) => ({
    Cover: 'big',
    Thumbnail: 'small',
    Covers,
    Shapes: [{ ...box, ShapeID: 7, URL }],
  })
  // Both slides bring the same `Covers`. The `ykvideo` address doesn't count as the library's own
  // media, so the first slide keeps them; the `ovaudio` one does, and its shape replaces the whole
  // list.
  const Slides = [slide('lumo://ykvideo/id/1'), slide('lumo://ovaudio/id/2')]
  expect(presentationOf({ Width: 4, Height: 3, HasCover: true, Slides }).slides).toMatchObject([
    { cover: 'big', thumbnail: 'small', shapes: Covers },
    { shapes: [{ PPTShapeId: 7, PPTShapeType: 16, URL: 'lumo://ovaudio/id/2' }] },
  ])
})
