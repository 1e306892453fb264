/*
 * Serves the peer review of short answers: a control route launches it, and lesson routes tell its
 * status, hand out the answer to grade and take the grade. Launching stores the review under its
 * problem id, and the later routes find it there through `reviewOf`. A grade is written to the
 * task of the student who gives it, which is where `peerScore` collects the scores.
 */
import { ProblemType, Roles } from '@/shared/constants'
import { sameId, type Id } from '@/shared/records/id'
import { badRequest, refusal, ServiceError } from '../../core/errors'
import type { Router } from '../../core/router'
import { roleIn, type Lesson } from '../lessons/lessons'
import { invalid } from '../presentations/presentations'
import { countedAnswers, sentProblemsOf } from '../problems/problems'
import { resultIdOf, resultOf } from '../short-answers/short-answers'
import { chosenLesson } from '../simulated-class/routes'
import { addToTimeline } from '../timeline/timeline'
import { launchReview, reviewsOf, type Review } from './reviews'

const defaultDeclaration = '1. 观点是否明确\n2. 论据是否充分\n3. 表述是否清楚'

function reviewOf(lesson: Lesson, problemId: Id): Review {
  const review = reviewsOf(lesson).get(String(problemId))
  if (!review) throw invalid('互评不存在')
  return review
}

export function reviewRoutes(routes: Router): void {
  // No client can start a review. By default it is of the newest short-answer problem.
  routes.open('POST', '/_control/review', call => {
    const { world, sockets, text } = call
    const lesson = chosenLesson(call)
    // Without a posted id the comparison is `id === id`, so `findLast` stops at the last
    // short-answer problem.
    const sent = [...sentProblemsOf(lesson).values()].findLast(
      ({ id, problem }) =>
        problem.problemType === ProblemType.ShortAnswer && id === (text('problemId') || id),
    )
    if (!sent) throw badRequest('no short-answer problem was sent')
    // This comes before the timeline and the push, because it throws for a second review or for
    // fewer than two answers, and then clients must not hear of a review.
    const { id } = launchReview(world, lesson, sent, text('declaration') || defaultDeclaration)
    const review = addToTimeline(lesson, { type: 'review', reviewid: id, prob: sent.id })
    sockets.push(lesson.id, { op: 'launchreview', lessonid: lesson.id, review })
    return { reviewId: id }
  })

  // A grade of 0 counts as finished, while somebody without a task stays at `false`.
  routes.inLesson('GET', '/api/v3/lesson/review/status-list', ({ lesson, person }) =>
    [...reviewsOf(lesson).values()].map(({ id, tasks }) => ({
      reviewId: id,
      finished: tasks.get(person.id)?.score !== undefined,
    })),
  )

  routes.inLesson('POST', '/api/v3/lesson/review/get-problem-review-detail', call => {
    const { world, lesson, person, text } = call
    const { sent, declaration, tasks } = reviewOf(lesson, text('problemId'))
    const isAuditor = roleIn(world, lesson, person) === Roles.AUDITORS
    const task = tasks.get(person.id)
    // An auditor is shown the first counted answer, marked as not gradable. A student without a
    // task gets an empty list.
    const answer = isAuditor ? countedAnswers(sent)[0] : task?.answer
    const entry = answer && {
      result: resultOf(answer),
      reviewScore: task?.score ?? -1,
      problemResultId: resultIdOf(sent, answer),
      canSubmitScore: !isAuditor,
    }
    return { problemId: sent.id, reviewDeclaration: declaration, problemResultList: entry ? [entry] : [] }
  })

  routes.inLesson('POST', '/api/v3/lesson/review/submit-review-score', ({ lesson, person, text, number }) => {
    const { id, sent, tasks } = reviewOf(lesson, text('problemId'))
    const task = tasks.get(person.id)
    // The call has to name this review and the very answer that was handed out, so a student
    // cannot grade another one.
    if (!task || !sameId(id, text('reviewId')) || resultIdOf(sent, task.answer) !== text('problemResultId')) {
      throw new ServiceError(refusal.notAllowed, '不能评价这个答案')
    }
    const score = number('reviewScore') ?? -1
    // A missing score has become -1 and fails here with the negative ones. For a full score of
    // 500, both 0 and 500 pass, but 510 and 2.5 do not.
    if (!Number.isInteger(score) || score < 0 || score > (sent.problem.score ?? 0)) throw invalid('分数错误')
    task.score = score
    return { reviewScore: score }
  })
}
