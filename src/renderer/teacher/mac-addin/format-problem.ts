/** Turns what the add-in on macOS says about a slide into the service's records. */
import { ProblemType } from '@/shared/constants'
import type { AddinProblem, MacShape } from '@/shared/records/addin'
import type { SlideShape } from '@/shared/records/presentation'
import type { SlideProblem } from '@/shared/records/problem'
import { hundredths } from '@/shared/score'

/**
 * Both polling types share one problem type; whether a poll is anonymous is read from the
 * description's own `anonymous` field. A type that is not listed here becomes MultipleChoice in
 * `format`.
 */
const problemTypes: Record<string, ProblemType> = {
  MultipleChoice: ProblemType.MultipleChoice,
  MultipleChoiceMA: ProblemType.MultipleChoiceMA,
  Polling: ProblemType.Polling,
  AnonymousPolling: ProblemType.Polling,
  FillBlank: ProblemType.FillBlank,
  ShortAnswer: ProblemType.ShortAnswer,
}
/**
 * Only these keep their answer, split into single letters: "AC" becomes ["A", "C"]. For a poll the
 * same field holds the count instead.
 */
const choices: ProblemType[] = [ProblemType.MultipleChoice, ProblemType.MultipleChoiceMA]

/** A text counts as true only if it is "True". */
const flag = (value: unknown): boolean => (typeof value === 'string' ? value === 'True' : Boolean(value))

/**
 * One entry of the parsed `blanks` text. The two flags may come in either spelling and as a
 * boolean or a text, hence `unknown`.
 */
interface AddinBlank {
  Num: number
  Score?: number | string
  Answers?: string[]
  FuzzyMatch?: unknown
  fuzzyMatch?: unknown
  CaseSensitive?: unknown
  caseSensitive?: unknown
}

function formatBlank(blank: AddinBlank): NonNullable<SlideProblem['blanks']>[number] {
  // The capitalised spelling wins even when it is false; the other is read only if it is null or
  // missing.
  const fuzzyMatch = blank.FuzzyMatch ?? blank.fuzzyMatch
  const caseSensitive = blank.CaseSensitive ?? blank.caseSensitive
  // A missing or non-numeric score becomes 0 instead of NaN.
  const Score = Number(blank.Score) || 0
  return {
    ...{ num: blank.Num, Score, score: hundredths(Score), answers: blank.Answers ?? [] },
    ...{ fuzzyMatch: flag(fuzzyMatch), caseSensitive: flag(caseSensitive) },
  }
}

/** Undefined if the description has no type or cannot be read. */
export function formatProblem(description: AddinProblem | undefined): SlideProblem | undefined {
  if (!description?.type) return undefined
  // Blanks that are not valid JSON throw in `format`. Caught here, they cost only this slide its
  // problem and not the whole presentation.
  try {
    return format(description)
  } catch (error) {
    console.error('format problem error:', error)
    return undefined
  }
}

/**
 * Optional fields are spread in only when present, so an absent one leaves no key behind. A score
 * of 0 counts as absent, but a half score of 0 is kept, as it is compared with null.
 */
function format(description: AddinProblem): SlideProblem {
  const { type, from, score, bullets, submit, answer = '', hasRemark = false, remark } = description
  const halfScore = description.halfScore ?? description.halfscore
  const problemType = problemTypes[type] ?? ProblemType.MultipleChoice
  return {
    problemType,
    from: from ?? 0,
    body: '题目内容',
    answer: choices.includes(problemType) ? [...answer] : [],
    ...(Number(score) && { Score: Number(score), score: hundredths(Number(score)) }),
    ...(halfScore != null && { HalfScore: Number(halfScore), halfScore: hundredths(Number(halfScore)) }),
    ...(bullets?.length && {
      bullets: bullets as SlideProblem['bullets'],
      options: bullets.map(({ label }) => ({ key: label, value: label })),
    }),
    ...(submit && { submit }),
    ...(problemType === ProblemType.Polling && {
      pollingCount: Number(answer) || 1,
      anonymous: description.anonymous ?? false,
    }),
    ...(problemType === ProblemType.FillBlank && {
      orderInsensitive: flag(description.orderInsensitive),
      blanks: (JSON.parse(description.blanks ?? '[]') as AddinBlank[]).map(formatBlank),
    }),
    ...(problemType === ProblemType.ShortAnswer && { voiceAllowed: false }),
    hasRemark,
    ...(hasRemark && remark && { remark }),
  }
}

/**
 * Keeps the shape's own keys and adds the capitalised ones beside them with the same values.
 * Rotation and ZOrderPosition become 0 if undefined.
 */
export const formatShapes = (shapes: readonly MacShape[] = []): SlideShape[] =>
  shapes.map(({ Rotation = 0, ZOrderPosition = 0, ...shape }) => ({
    ...shape,
    ...{ Rotation, ZOrderPosition, URL: shape.url },
    ...{ Top: shape.top, Left: shape.left, Width: shape.width, Height: shape.height },
    ...{ PPTShapeId: shape.pptShapeId, PPTShapeType: shape.pptShapeType },
  }))
