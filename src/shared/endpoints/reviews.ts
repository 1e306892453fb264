import type { Id } from '../records/id'
import type { ShortAnswerResult } from './problems'

/** An answer that a student is given to grade. */
export interface ReviewEntry {
  result?: ShortAnswerResult
  /** This student's grade in hundredths of a point; -1 until there is one. */
  reviewScore: number
  problemResultId: Id
  canSubmitScore: boolean
}

export interface ReviewDetail {
  problemId: Id
  /** The teacher's points for grading: plain text with line breaks. */
  reviewDeclaration?: string
  /** Empty for a student who did not answer the problem. */
  problemResultList?: ReviewEntry[]
}

export interface Endpoints {
  'POST /api/v3/lesson/review/get-problem-review-detail': { request: { problemId: Id }; reply: ReviewDetail }
  'POST /api/v3/lesson/review/submit-review-score': {
    request: { reviewId: Id; problemId: Id; problemResultId: Id; reviewScore: number }
    reply: { reviewScore: number }
  }
}
