import { ProblemType } from '@/shared/constants'
import type { AddinProblem } from '@/shared/records/addin'
import { hundredths } from '@/shared/score'
import type { ReadOnly } from '@/store'
import { cloneFnJSON } from '@vueuse/core'

/** Points as the teacher typed them, or as a number. Empty while the field is. */
export type Points = number | string

/** A blank of a fill-in-the-blank problem, as the add-in names its fields. */
export interface Blank {
  Num: number
  Score: Points
  Answers: string[]
  FuzzyMatch?: boolean
  CaseSensitive?: boolean
}

/** The problem of a slide while it is edited. Which of the optional fields it has depends on its type. */
export interface EditedProblem {
  type: string
  problemType: AddinProblem['problemType']
  score: Points
  /** A letter, or the letters of all right options. Empty for problems without options to check. */
  answer: string | string[]
  bullets?: { label: string }[]
  submit?: unknown
  /** For a partly right answer; 0 for none. */
  halfScore?: Points
  /** How many options a student may choose. */
  pollingCount?: number
  anonymous?: boolean
  orderInsensitive?: boolean
  blanks?: Blank[]
  voiceAllowed?: boolean
  hasRemark: boolean
  remark?: string
}

type Received = ReadOnly<AddinProblem>

type Flag = boolean | string | undefined
type ReceivedBlank = Pick<Blank, 'Num' | 'Score' | 'Answers'> &
  Partial<Record<'FuzzyMatch' | 'fuzzyMatch' | 'CaseSensitive' | 'caseSensitive', Flag>>

/** Returns null for a record that cannot be edited. */
export function formatProblem(received: Received): EditedProblem | null {
  try {
    return received.type ? readProblem(received) : null
  } catch (error) {
    console.error('format problem error:', error)
    return null
  }
}

function readProblem(received: Received): EditedProblem {
  const { type, problemType, score, bullets, submit, hasRemark = false, remark = '' } = received
  const lowestScore = type === 'ShortAnswer' ? 0 : 0.5
  return {
    type,
    problemType,
    score: score && !Number.isNaN(Number(score)) ? Number(score) : lowestScore,
    ...(bullets?.length && { bullets: cloneFnJSON(bullets) }),
    ...(submit !== undefined && { submit: cloneFnJSON(submit) }),
    ...fieldsOfType(received),
    hasRemark,
    ...(hasRemark && { remark }),
  }
}

function fieldsOfType(received: Received): Pick<EditedProblem, 'answer'> & Partial<EditedProblem> {
  const { answer = '', voiceAllowed = false } = received
  switch (received.type) {
    case 'MultipleChoiceMA':
      return {
        answer: [...answer],
        halfScore: Number(received.halfscore ?? received.halfScore) || 0,
      }
    case 'Polling':
    case 'AnonymousPolling':
      return {
        answer: [],
        pollingCount: Number(answer) || 1,
        anonymous: received.pollAnonymous || received.anonymous || false,
      }
    case 'FillBlank': {
      const { orderInsensitive, blanks } = received
      return {
        answer: [],
        ...(orderInsensitive !== undefined && { orderInsensitive: isTrue(orderInsensitive) }),
        blanks: blanks ? (JSON.parse(blanks) as ReceivedBlank[]).map(readBlank) : [],
      }
    }
    case 'ShortAnswer':
      return { answer: [], voiceAllowed }
    default:
      return { answer }
  }
}

/** As text, the add-in's flags are "True" or anything else. */
export const isTrue = (flag: Flag): boolean => flag === true || flag === 'True'

function readBlank({ Num, Score, Answers, ...flags }: ReceivedBlank): Blank {
  const FuzzyMatch = flags.FuzzyMatch || flags.fuzzyMatch
  const CaseSensitive = flags.CaseSensitive || flags.caseSensitive
  return {
    Num,
    Score: Number(Score),
    // The editor has one field for each answer, so without any there would be nowhere to type.
    Answers: Answers?.length ? Answers : [''],
    // A flag that the add-in left out stays out.
    ...(FuzzyMatch !== undefined && { FuzzyMatch: isTrue(FuzzyMatch) }),
    ...(CaseSensitive !== undefined && { CaseSensitive: isTrue(CaseSensitive) }),
  }
}

/** The JSON text of the problem as the add-in takes it back. */
export function savedText(problem: EditedProblem): string {
  return JSON.stringify({ ...problem, ...savedFields(problem) })
}

/** By the editor that is shown: the teacher may have chosen another type, which the add-in has yet to change. */
function savedFields({ problemType, answer, score, pollingCount, blanks }: EditedProblem): object {
  switch (Number(problemType)) {
    case ProblemType.MultipleChoice:
      return { score: atLeast(0.5, score) }
    case ProblemType.MultipleChoiceMA:
      return { answer: [...answer].join(','), score: atLeast(0.5, score) }
    case ProblemType.Polling:
      return { answer: String(pollingCount || 1) }
    case ProblemType.FillBlank:
      return { answer: '', blanks: JSON.stringify(blanks) }
    default:
      return { answer: '', score: score === '' ? score : atLeast(0, score) }
  }
}

const atLeast = (lowest: number, score: Points) => (Number(score) < lowest ? lowest : score)

/** One step of half a point up or down, rounded to one decimal. */
export const stepped = (points: Points, direction: 1 | -1): number =>
  Math.round((hundredths(Number(points)) + direction * 50) / 10) / 10
