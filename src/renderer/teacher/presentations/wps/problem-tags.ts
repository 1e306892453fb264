/*
 * Builds a problem record from the tags and shapes of one slide. problemFromTags looks up the type
 * tag and hands readProblem a lookup that goes through tagOf, so either spelling of a key works
 * throughout. Scores and settings come from the tags, while the body, the bullets and the correct
 * answers come from the text of shapes picked by their own tags. Whatever readProblem throws ends
 * in problemFromTags as a logged undefined, so a caller gets a whole problem or none.
 */
import type { DocumentShape, Tags } from '@/shared/cloud-document'
import { ProblemType } from '@/shared/constants'
import type { Box, SlideProblem } from '@/shared/records/problem'
import { hundredths } from '@/shared/score'

type Blank = NonNullable<SlideProblem['blanks']>[number]
/**
 * Both spellings of a field can occur; readBlank takes the capitalised one first.
 */
type TaggedBlank = Partial<Blank> & {
  Num?: number
  Answers?: string[]
  FuzzyMatch?: boolean
  CaseSensitive?: boolean
}

/** Some versions of the editor write a tag's key in capitals. */
export const tagOf = (tags: Tags | undefined, key: string): string | undefined =>
  tags?.[key] || (tags?.[key.toUpperCase()] ?? tags?.[key])

/** The problem that a slide's tags describe. Undefined if they describe none, or can't be read. */
export function problemFromTags(tags: Tags, shapes: DocumentShape[] = []): SlideProblem | undefined {
  const typeName = tagOf(tags, 'LumoProblem')
  if (!typeName) return undefined
  try {
    return readProblem(typeName, key => tagOf(tags, key), shapes)
  } catch (error) {
    console.error('[wps] unreadable problem tags:', error)
    return undefined
  }
}

function readProblem(
  typeName: string,
  tag: (key: string) => string | undefined,
  shapes: DocumentShape[],
): SlideProblem {
  const shapesFor = (role: string) => shapes.filter(shape => tagOf(shape.tags, 'LumoProblem') === role)
  const lastText = (role: string) => shapesFor(role).map(textOf).at(-1)
  const problem: SlideProblem = { body: lastText('ProblemBody') || '题目内容' }
  // An unknown name leaves problemType unset, and the switch below then takes its default branch.
  // hasOwn keeps inherited names such as "toString" out.
  if (Object.hasOwn(ProblemType, typeName))
    problem.problemType = ProblemType[typeName as keyof typeof ProblemType]

  const [score, halfScore] = [tag('ProblemScore'), tag('ProblemScore_Half')]
  if (score) Object.assign(problem, { Score: Number(score), score: hundredths(Number(score)) })
  // An empty string passes here and gives a HalfScore of 0, whereas an empty ProblemScore is
  // skipped above.
  if (halfScore !== undefined)
    Object.assign(problem, { HalfScore: Number(halfScore), halfScore: hundredths(Number(halfScore)) })

  const bullets = shapesFor('ProblemBullet')
  if (bullets.length > 0) {
    problem.bullets = bullets.map(shape => ({
      label: textOf(shape),
      ...boxOf(shape),
      Contents: textOf(shape),
    }))
    problem.options = bullets.map(textOf).map(label => ({ key: label, value: label }))
  }

  switch (problem.problemType) {
    case ProblemType.Polling:
      problem.answer = []
      // A missing, zero or non-numeric text gives 1.
      problem.pollingCount = Number(lastText('PollingAnswer')) || 1
      problem.anonymous = tag('AnonymousPolling') === 'True'
      break
    case ProblemType.FillBlank:
      problem.answer = []
      problem.orderInsensitive = tag('ProblemBlankOrder') === 'True'
      // Without the tag, JSON.parse('') throws, and the slide ends up with no problem at all
      // rather than one without blanks.
      problem.blanks = (JSON.parse(tag('ProblemBlank') ?? '') as TaggedBlank[]).map(readBlank)
      break
    case ProblemType.ShortAnswer:
      problem.answer = []
      problem.voiceAllowed = false
      break
    default: {
      const correct = shapes.filter(shape => tagOf(shape.tags, 'LumoBullet') === 'Correct')
      // Without a marked bullet, answer stays unset, unlike the empty list of the types above.
      if (correct.length > 0) problem.answer = correct.map(textOf)
    }
  }

  problem.hasRemark = tag('ProblemHasRemark') === 'True'
  const remark = shapesFor('ProblemRemark').map(textOf).join('') || tag('ProblemRemark')
  if (problem.hasRemark && remark) problem.remark = remark

  const submit = shapesFor('ProblemSubmit').at(-1)
  if (submit) problem.submit = boxOf(submit)
  return problem
}

const readBlank = (blank: TaggedBlank): Blank => ({
  num: (blank.Num ?? blank.num)!,
  Score: Number(blank.Score),
  score: hundredths(Number(blank.Score)),
  answers: blank.Answers ?? blank.answers ?? [],
  fuzzyMatch: blank.FuzzyMatch ?? blank.fuzzyMatch,
  caseSensitive: blank.CaseSensitive ?? blank.caseSensitive,
})

/** The editor ends a paragraph with a carriage return. */
const textOf = ({ text }: DocumentShape): string => (text ?? '').replace('\r', '')

export function boxOf({ width, height, left, top }: DocumentShape): Box {
  // Drops fractions and units, so "12.7px" gives 12. An undefined length parses to NaN and becomes
  // 0.
  const whole = (length: unknown) => parseInt(String(length), 10) || 0
  return { width: whole(width), height: whole(height), left: whole(left), top: whole(top) }
}
