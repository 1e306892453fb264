import { ProblemType } from '../constants'
import type { Id } from './id'
import type { RemarkShape } from './remark'

export interface Box {
  width: number
  height: number
  left: number
  top: number
}

/** A question on a slide, which the teacher sends to the class while the slide shows. */
export interface SlideProblem {
  /** Same as the service's id of the slide. */
  problemId?: Id
  problemType?: ProblemType
  /** Right answers: option labels, or the accepted texts. */
  answer?: string[]
  /** The same in older records, as a list or as one text. */
  answers?: string[]
  Answer?: string
  /** Full score in points, and the same in hundredths of a point. */
  Score?: number
  score?: number
  /** For a partly right answer. */
  HalfScore?: number
  halfScore?: number
  /** HTML. */
  body?: string
  from?: number
  /** Positions of the options on the slide. */
  bullets?: (Box & { label: string; Contents?: unknown })[]
  options?: { key: string; value: string }[]
  /** Votes: how many options a student may choose, and whether the vote is anonymous. */
  pollingCount?: number
  anonymous?: boolean
  /** Blanks. */
  orderInsensitive?: boolean
  blanks?: {
    num: number
    Score?: number
    score?: number
    answers: string[]
    fuzzyMatch?: boolean
    caseSensitive?: boolean
  }[]
  voiceAllowed?: boolean
  VoiceAllowed?: boolean
  hasRemark?: boolean
  remark?: string
  remarkRich?: { width?: number; height?: number; shapes?: RemarkShape[] }
  /** The problem's submit button on the slide. */
  submit?: Box
  /** A student's own score in hundredths of a point; -1 or absent until it is graded. */
  getScore?: number
  /** Client-side state for this lesson; the service does not know these. */
  isPublished?: boolean
  isFinished?: boolean
  isLimit?: boolean
  result?: unknown
}

export type RunFlags = Pick<SlideProblem, 'isPublished' | 'isFinished' | 'isLimit'>

/** Timer of the running problem: seconds left (elapsed, if there is no limit) and the limit, -1 for none. */
export interface ProblemTiming {
  leaveTime: number
  limit: number
  problemId: Id
  /** When `leaveTime` was true, by this computer's clock. */
  receivedAt: number
}

/** The service's current time, when the limit began to run (both in milliseconds), and the limit in seconds. */
export interface TimingReport {
  now: number
  dt: number
  limit: number
}

/** Some sources give only the options' shapes. */
export const optionLabels = ({ options, bullets = [] }: SlideProblem): string[] =>
  options?.length ? options.map(({ key }) => key) : bullets.map(({ label }) => label)

/** How many options a student may choose. */
export function maxChoices(problem: SlideProblem): number {
  if (problem.problemType === ProblemType.MultipleChoiceMA) return optionLabels(problem).length
  return (problem.problemType === ProblemType.Polling && problem.pollingCount) || 1
}

export interface QuizStatus {
  quizid: Id
  /** When it was sent, in milliseconds since the epoch. */
  dt?: number
  isEnd: boolean
}

/** How the class is grouped for subjective answers; group 0 means individual answers. */
export interface SubjectiveAnswerType {
  groupid: Id
  groupname: string
  count: number
}
