/*
 * Shows a published quiz to one student and accepts that student's choices. The sheet leaves out
 * each question's answer, and a poll has no score. Both the phone calls and the quiz page hand in
 * through here, so the same refusals apply to both.
 */
import { teaches } from '@/shared/constants'
import { refusal, ServiceError } from '../../core/errors'
import type { SignedInCall } from '../../core/router'
import { roleIn, type Lesson } from '../lessons/lessons'
import type { Person } from '../people/people'
import { findQuiz, handIn, isAllPoll, type PublishedQuiz } from './papers'

/** A quiz as a student may see it. */
export const quizSheet = ({ id, paper, finishedAt, scores }: PublishedQuiz, student: Person) => ({
  id,
  studentId: student.id,
  title: paper.title,
  questions: paper.questions.map(({ answer: _, ...question }) => question),
  finished: finishedAt !== undefined,
  handedIn: scores.has(student.id),
  score: isAllPoll(paper) ? undefined : scores.get(student.id),
})

/** Hands in the request's `choices` for the caller. */
export function handInAs({ world, person, request }: SignedInCall, lesson: Lesson, quizId: string): void {
  // Tested before the role, so after the end a teacher is told that the lesson is over.
  if (lesson.endedAt) throw new ServiceError(refusal.lessonOver, '已经下课了。')
  if (teaches(roleIn(world, lesson, person))) throw new ServiceError(refusal.notAllowed, '老师不能作答')
  handIn(findQuiz(lesson, quizId), person, request.fields.choices)
}
