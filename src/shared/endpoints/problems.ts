import type { ProblemType } from '../constants'
import type { Id } from '../records/id'
import type { SlideProblem } from '../records/problem'

export interface ShortAnswerResult {
  content: string
  /** One entry, whose addresses are empty if no picture is attached. */
  pics: { pic: string; thumb: string }[]
}

/** A student's submission. */
export interface AnswerRecord {
  problemId: Id
  problemType: ProblemType
  /** When it was given, by the service's clock, in milliseconds since the epoch. */
  dt: number
  /** The chosen labels, sorted; or one text per blank; or the short answer. */
  result: string[] | ShortAnswerResult
}

/** A division of the class into teams. */
export interface ClassroomGroup {
  id: number
  name: string
  /** The teams are still forming, so it can't be chosen. */
  active: boolean
  team_count: number
}

export interface LabelCount {
  label: string
  count: number
}

export interface ProblemHistogram {
  checkInCount: number
  finishedCount: number
  correctCount: number
  /** Labels of the correct options. */
  answer: string[]
  /** One entry per option; or per blank, with its correct answer and how many students gave it. */
  graph: LabelCount[]
  /** The other answers by the blank's index, or all under "0" if their order does not matter. */
  answerDistribution?: Record<string, LabelCount[]>
  orderInsensitive?: boolean
}

export interface ResultStudent {
  name: string
  userId: Id
}

export interface ChoiceAnswerDetail {
  /** The correct labels, run together. */
  display: string
  /** Students by what they chose, again run together. The right answer has the status "correct". */
  distribution: { option: string; status: string; students: ResultStudent[] }[]
  unfinished: ResultStudent[]
}

export interface BlankAnswerDetail {
  /** Those who filled every blank correctly. */
  correct: ResultStudent[]
}

export interface TimeLimitRequest {
  problemId: Id
  /** Seconds, or -1 for none. */
  limit: number
  /** Counted from 0. */
  slideIndex: number
}

/** Students learn it once the teacher has sent the analysis, whether or not they have answered. */
type Solution = Pick<SlideProblem, 'answer' | 'blanks'>

interface OfProblem {
  problem_id: Id
}

export interface Endpoints {
  'POST /api/v3/lesson/problem/unlock': {
    request: TimeLimitRequest & { groupId?: string; digitalPen?: boolean }
  }
  'POST /api/v3/lesson/problem/delay': { request: TimeLimitRequest }
  'POST /api/v3/lesson/problem/finish': { request: { problemId: Id } }
  'POST /api/v3/lesson/problem/answer': { request: AnswerRecord }
  /** An answer that was given in time, by its `dt`, and could not be sent then. */
  'POST /api/v3/lesson/problem/retry': { request: AnswerRecord }
  /** The caller's own answer, if any. `score` is in hundredths, and below 0 until it is graded. */
  'GET /api/v3/lesson/problem/fetch-answer': {
    request: OfProblem & { lesson_id?: Id }
    reply: ({ result?: AnswerRecord['result']; score: number; isReview: boolean } & Solution) | null
  }
  'GET /api/v3/lesson/problem/histogram': { request: OfProblem; reply: ProblemHistogram }
  'GET /api/v3/lesson/problem/choice-detail': { request: OfProblem; reply: ChoiceAnswerDetail }
  'GET /api/v3/lesson/problem/blank-detail': { request: OfProblem; reply: BlankAnswerDetail }
  'GET /group/get_classroom_group_list/': { request: { classroom_id: Id }; reply: ClassroomGroup[] }
  /** Shows a stored picture to every student. */
  'POST /api/v3/lesson/share/screenshot': { request: { url: string } }
}
