/*
 * Checks a submitted answer against its problem and brings it into one stored form. The problem's
 * type selects the check, and problems that are neither short answers nor blanks are treated as
 * choices.
 */
import { ProblemType } from '@/shared/constants'
import type { AnswerRecord, ShortAnswerResult } from '@/shared/endpoints/problems'
import { maxChoices, optionLabels, type SlideProblem } from '@/shared/records/problem'
import { array, object, optional, string } from '@/shared/shape'
import { invalid } from '../presentations/presentations'

const texts = array(string)
const shortAnswer = object({ content: string, pics: optional(array(object({ pic: string, thumb: string }))) })

/** Returns the submitted result in its stored form. Refuses one that does not fit the problem. */
export function checkedResult(problem: SlideProblem, result: unknown): AnswerRecord['result'] {
  // Whatever a check throws becomes the same refusal, so the texts of the inner errors do not
  // reach the client.
  try {
    if (problem.problemType === ProblemType.ShortAnswer) return checkedShortAnswer(result)
    if (problem.problemType === ProblemType.FillBlank) return checkedBlanks(problem, result)
    return checkedChoice(problem, result)
  } catch {
    throw invalid('答案格式错误')
  }
}

function checkedShortAnswer(result: unknown): ShortAnswerResult {
  const { content, pics = [] } = shortAnswer(result, 'result')
  // Either some text other than spaces or one picture with an address is enough.
  if (!content.trim() && !pics.some(({ pic }) => pic)) throw new TypeError('empty')
  return { content: content.trim(), pics }
}

function checkedBlanks(problem: SlideProblem, result: unknown): string[] {
  const filled = texts(result, 'result')
  // Only the number of texts is compared, so single blanks may stay empty. A problem without
  // `blanks` refuses every list, even an empty one.
  if (filled.length !== problem.blanks?.length) throw new TypeError('not one text per blank')
  return filled
}

function checkedChoice(problem: SlideProblem, result: unknown): string[] {
  // Repeats are dropped before counting, and sorting makes equal choices equal lists: C, A, A
  // becomes A, C.
  const chosen = [...new Set(texts(result, 'result'))].sort()
  const labels = optionLabels(problem)
  if (chosen.length === 0 || chosen.length > maxChoices(problem))
    throw new TypeError('wrong number of options')
  if (chosen.some(label => !labels.includes(label))) throw new TypeError('unknown option')
  return chosen
}
