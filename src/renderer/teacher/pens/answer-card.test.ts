/*
 * Feeds pen strokes to the recognizer and the emoji counter and compares what their callbacks
 * report. Positions are written in card units and scaled to pen units by `at`. The emoji test
 * replaces the clock, which is restored after each test.
 */
import { ProblemType } from '@/shared/constants'
import type { PenPoint } from '@/shared/records/pens'
import { afterEach, expect, it, vi } from 'vitest'
import { AnswerCardRecognizer, EmojiCounter } from './answer-card'

const at = (x: number, y: number): PenPoint => ({ x: x * 2.215, y: y * 2.215 })
/**
 * One point well inside each box; a stroke of a single point counts as wholly inside.
 */
const boxes: Record<string, PenPoint> = {
  A: at(600, 1500),
  B: at(900, 1500),
  C: at(1200, 1500),
  S: at(1900, 1500),
  R: at(1900, 1800),
}

afterEach(() => void vi.useRealTimers())

// S is the submit box, R the reset box.
it.for([
  { problemType: ProblemType.MultipleChoice, marks: 'ACS', submitted: ['C'] },
  { problemType: ProblemType.MultipleChoiceMA, marks: 'CACSBS', submitted: ['AC', 'B'] },
  { problemType: ProblemType.MultipleChoiceMA, marks: 'ABRCS', submitted: ['reset', 'C'] },
  { problemType: ProblemType.Polling, marks: 'CBAS', submitted: ['ABC'] },
  { problemType: ProblemType.Polling, pollingCount: 2, marks: 'ABCS', submitted: ['BC'] },
  { problemType: ProblemType.Polling, pollingCount: 2, marks: 'ABBS', submitted: ['AB'] },
  { problemType: ProblemType.FillBlank, marks: 'AS', submitted: [''] },
])('type $problemType: the marks $marks give $submitted', ({ marks, submitted, ...problem }) => {
  const reports: string[] = []
  const recognizer = new AnswerCardRecognizer(
    options => reports.push(options.join('')),
    () => reports.push('reset'),
  )
  // With a polling count of 2, C pushes out A in 'ABCS', but the second B in 'ABBS' changes
  // nothing.
  for (const mark of marks) recognizer.handleObjectiveProblem([boxes[mark]!], problem)
  expect(reports).toEqual(submitted)
})

it('takes a stroke that begins in a box and has more than nine tenths in it', () => {
  const { getOption } = new AnswerCardRecognizer(vi.fn(), vi.fn())
  const inB = (points: number) => Array<PenPoint>(points).fill(boxes['B']!)
  // Between A, which ends at 755, and B, which starts at 800.
  const gap = at(780, 1500)
  // 10 of 11 points are about 0.91 and pass; 9 of 10 are exactly 0.9 and don't. The third begins
  // outside, the fourth lies on the edge of B, and the last is empty.
  const strokes = [[...inB(10), gap], [...inB(9), gap], [gap, ...inB(20)], [at(800, 1500)], []]
  expect(strokes.map(getOption)).toEqual(['B', 'FALSE_B', 'FALSE_OPTION', 'FALSE_OPTION', 'FALSE_OPTION'])
})

it('reports each marked emoji once in a batch, from left to right', () => {
  // Must come before the counter is created, because its constructor starts the interval.
  vi.useFakeTimers()
  const reports: string[] = []
  const counter = new EmojiCounter(emoji => reports.push(emoji))
  // 1400 is in C, 500 in A twice, and 825 on the edge between A and B, so it counts for neither.
  // The stroke after these begins in B but has only half its points there.
  for (const x of [1400, 500, 500, 825]) counter.handleEmoji([at(x, 2300)])
  counter.handleEmoji([at(1000, 2300), at(1000, 2500)])
  vi.advanceTimersByTime(1500)
  counter.stop()
  expect(reports).toEqual(['A', 'C'])
})
