/** What a student has done in a lesson so far, read along with its timeline. */
import type { Id } from '../records/id'

export interface LessonGroup {
  group_id: Id
  group_name: string
  /** 1 free, 0 random. */
  group_type: 0 | 1
  /** The student's team, if any. */
  team_id?: Id
  deleted: boolean
}

export interface ReviewStatus {
  reviewId: Id
  finished: boolean
}

export interface Endpoints {
  /** The quizzes that the student has handed in. */
  'GET /api/v3/lesson/quiz/status': { reply: { answered: Id[] } }
  'GET /v/lesson/lesson_group_info': { request: { lesson_id: Id }; reply: { groupList: LessonGroup[] } }
  'GET /api/v3/lesson/review/status-list': { reply: ReviewStatus[] }
}
