import type { Id } from '../records/id'

/** All times are in milliseconds since the epoch. */
interface Listed {
  title: string
  createTime: number
}

export interface PaperFolder extends Listed {
  dirId: Id
}

/** A test that the teacher has uploaded. */
export interface Paper extends Listed {
  paperId: Id
}

/** A paper that was published in this lesson. */
export interface Quiz extends Listed {
  quizId: Id
  publishTime: number
  /** It has been collected. */
  end: boolean
}

export interface PaperListing {
  dir: PaperFolder[]
  paper: Paper[]
  quiz: Quiz[]
}

export interface ScoreRange {
  from: number
  to: number
  count: number
}

export interface QuizStatistics {
  publishTime: number
  /** When it ended; only meaningful once `quizFinished`. */
  quizDeadline: number
  quizFinished: boolean
  /** Students who have handed in, and students of the class. */
  total: number
  members: number
  /** Every question is a poll, so there are no scores. */
  isAllPoll: boolean
  data: ScoreRange[]
}

export interface Endpoints {
  'GET /api/v3/lesson/quiz/list': { reply: PaperListing }
  'GET /api/v3/lesson/quiz/dir': { request: { dir_id: Id }; reply: { paper: Paper[] } }
  'POST /api/v3/lesson/quiz/publish': { request: { paperId: Id }; reply: { quizId: Id } }
  'POST /api/v3/lesson/quiz/finish': { request: { quizId: string }; reply: { quizId: Id } }
  'GET /api/v3/lesson/quiz/lesson_quiz_results': { request: { quiz_id: Id }; reply: QuizStatistics }
}
