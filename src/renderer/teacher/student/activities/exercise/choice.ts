/*
 * Works out the next selection as a new array and leaves `chosen` unchanged; a type that it
 * doesn't handle gets `chosen` back.
 */
import { ProblemType } from '@/shared/constants'
import type { SlideProblem } from '@/shared/records/problem'

/** The chosen labels after a click on an option. */
export function toggleChoice(
  chosen: readonly string[],
  label: string,
  { problemType, pollingCount = 1 }: Pick<SlideProblem, 'problemType' | 'pollingCount'>,
): readonly string[] {
  if (chosen.includes(label)) return chosen.filter(other => other !== label)
  if (problemType === ProblemType.MultipleChoice) return [label]
  if (problemType === ProblemType.MultipleChoiceMA) return [...chosen, label]
  if (problemType !== ProblemType.Polling) return chosen
  if (pollingCount <= 1) return [label]
  // At the limit a further label is ignored: with 2 allowed, a third click changes nothing.
  return chosen.length < pollingCount ? [...chosen, label] : chosen
}
