import { i18n } from '@/renderer/ui/i18n'
import { ProblemType } from '@/shared/constants'
import type { InsertedQuestion, ServiceQuestion } from '@/shared/records/questions'
import { TypeingStatus } from '@/shared/service-constants'

/** A text that types itself out. */
interface TypedText {
  Content: string
  /** What has been typed so far. */
  Typeing: string
  TypeingStatus: TypeingStatus
}

/** A question as a card. */
export interface GeneratedProblem extends Omit<ServiceQuestion, 'Answer' | 'Options' | 'Blanks'> {
  /** The card's key. */
  Id: number
  Order: number
  Group: number
  Page: number
  Title: string
  ProblemType: ProblemType
  Body: TypedText
  Position: TypedText & { Index: number }
  TypeingStatus: TypeingStatus
  Score?: number
  Options?: { key: string; value: string; TypeingStatus: TypeingStatus }[]
  Blanks?: NonNullable<InsertedQuestion['Blanks']>
  /** Choices: the right keys. Blanks: the accepted texts. */
  Answer?: string | string[] | TypedText
  /** Praised, found bad, or neither. */
  Feedback: boolean | null
  hasInsert: boolean
  /** Its position among the alternatives of its group. */
  GroupIndex?: number
  /** It has replaced another card. */
  isRefresh?: boolean
}

/** The alternatives for one part of the slides. */
export interface ProblemGroup {
  group: number
  problems: GeneratedProblem[]
  /** The alternative that is shown. */
  currIndex: number
}

/** The service's refusal to make questions for a part of the slides. */
export type RejectedProblem = ServiceQuestion & { isReject: true; Group: number }

export type QuestionCard = GeneratedProblem | RejectedProblem

export const isProblem = (card: QuestionCard): card is GeneratedProblem => !card.isReject
export const isRejected = (card: QuestionCard): card is RejectedProblem => Boolean(card.isReject)

const typedText = (Content: string): TypedText => ({
  Content,
  Typeing: '',
  TypeingStatus: TypeingStatus.NOT_START,
})

export const typedAnswer = ({ Answer }: GeneratedProblem): TypedText | undefined =>
  typeof Answer === 'object' && 'Content' in Answer ? Answer : undefined

const choiceTypes: (ProblemType | undefined)[] = [
  ProblemType.MultipleChoice,
  ProblemType.MultipleChoiceMA,
  ProblemType.Polling,
]

export function checkProblemIsLegal({ ProblemType: type, Title, Options, Blanks }: ServiceQuestion): boolean {
  if (!type || !Title) return false
  if (choiceTypes.includes(type)) return Boolean(Options?.length)
  return type !== ProblemType.FillBlank || Boolean(Blanks?.length)
}

const scores: Partial<Record<ProblemType, number>> = {
  [ProblemType.MultipleChoice]: 1,
  [ProblemType.MultipleChoiceMA]: 1,
  [ProblemType.ShortAnswer]: 10,
}

/** Makes a card of a legal question. */
export function formatProblem(problem: ServiceQuestion, group = 0): GeneratedProblem {
  const { Title = '', Options, Blanks, Answer, ...rest } = problem
  const type = problem.ProblemType!
  const Page = Math.trunc(Number(problem.Page)) || 0
  const isBlank = type === ProblemType.FillBlank
  const answers = (Blanks ?? []).map(({ Answers }) => Answers.join('/'))
  return {
    ...rest,
    Id: group + 1 + Date.now() + Math.floor(Math.random() * 10_000),
    Order: group + 1,
    Group: group,
    ...{ Title, Page, ProblemType: type },
    Body: typedText(isBlank ? Title.replace(/#Blank:\d+#/g, '_'.repeat(11)) : Title),
    Position: { Index: Page, ...typedText(placeAfter(Page)) },
    TypeingStatus: TypeingStatus.NOT_START,
    Score: isBlank ? answers.length : scores[type],
    Options: Options?.map(option => ({ ...option, TypeingStatus: TypeingStatus.NOT_START })),
    Blanks: Blanks?.map(blank => ({ ...blank, Score: 1, CaseSensitive: false, FuzzyMatch: false })),
    Answer: isBlank ? typedText(answers.join(';')) : Answer,
    Feedback: problem.Feedback ?? null,
    hasInsert: false,
  }
}

const placeAfter = (page: number) => i18n.t('AI.RecommendedLocation', { page })

/** A slide was inserted before the card's page. */
export function moveOnePageOn(card: GeneratedProblem): void {
  const { Position } = card
  Position.Index = ++card.Page
  Position.Content = placeAfter(card.Page)
  // The card may still be typing.
  if (Position.TypeingStatus !== TypeingStatus.NOT_START) Position.Typeing = Position.Content
}

/** The card as the add-in takes it. */
export function insertedQuestion(card: GeneratedProblem): InsertedQuestion {
  const { Order, Title, Score, ProblemType: type, Page, Group, Options, Answer, Blanks } = card
  const hasAnswer = type === ProblemType.MultipleChoice || type === ProblemType.MultipleChoiceMA
  return {
    ...{ ID: Order, Title, Score, ProblemType: type, Index: Page || 1, Group },
    ...(choiceTypes.includes(type) && { Options: Options?.map(({ key, value }) => ({ key, value })) }),
    ...(hasAnswer && { Answer: Answer as InsertedQuestion['Answer'] }),
    ...(type === ProblemType.FillBlank && { Blanks }),
  }
}
