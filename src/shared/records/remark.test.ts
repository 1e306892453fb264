import { expect, it } from 'vitest'
import type { SlideProblem } from './problem'
import { answerText } from './remark'

it.for<[SlideProblem, string]>([
  [{ problemType: 2, answer: ['A', 'C'] }, 'AC'],
  [{ problemType: 4, answers: ['x', 'y'] }, 'x;y'],
  [{ problemType: 1, Answer: 'B', answer: ['A'] }, 'B'],
  [{ problemType: 5, answer: [] }, ''],
])('the answer of %j is "%s"', ([problem, text]) => expect(answerText(problem)).toBe(text))
