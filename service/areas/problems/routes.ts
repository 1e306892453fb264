/*
 * Offers the life of a problem over HTTP: teachers send, extend and collect it, others in the
 * lesson answer it, and teachers read the results. The handlers check roles and times, leave
 * changes to the functions that own the lesson's sent problems, and then push a message to the
 * connected clients. Routes that look up a sent problem refuse one that was not unlocked first.
 */
import { ProblemType, teaches } from '@/shared/constants'
import { refusal, ServiceError } from '../../core/errors'
import type { Router } from '../../core/router'
import { sharedRemark } from '../analysis'
import { roleIn } from '../lessons/lessons'
import { invalid } from '../presentations/presentations'
import { peerScore, reviewsOf } from '../reviews/reviews'
import { addToTimeline } from '../timeline/timeline'
import {
  addAnswer,
  answerOf,
  finish,
  extend,
  sentProblem,
  sentProblemsOf,
  studentsIn,
  unlock,
} from './problems'
import { blankDetail, choiceDetail, histogram, isCorrect } from './results'

export function sendingRoutes(routes: Router): void {
  routes.signedIn('GET', '/group/get_classroom_group_list/', ({ world, person, number }) => {
    const classroom = world.classrooms.get(number('classroom_id') ?? 0)
    // An unknown classroom and one that the person does not teach get the same refusal.
    if (!classroom || !teaches(classroom.members.get(person.id))) {
      throw new ServiceError(refusal.notAllowed, '您没有权限查看该班级的分组')
    }
    return classroom.groups.map(({ id, name, active = false, teams }) => ({
      id,
      name,
      active,
      team_count: teams.length,
    }))
  })

  routes.teaching('POST', '/api/v3/lesson/problem/unlock', ({ world, lesson, sockets, text, number }) => {
    const problem = unlock(world, lesson, text('problemId'), number('limit'), number('groupId'))
    // Read after `unlock`, so that the list already contains the new problem, as its last entry.
    const unlockedproblem = [...sentProblemsOf(lesson).keys()]
    sockets.push(lesson.id, { op: 'unlockproblem', lessonid: lesson.id, problem, unlockedproblem })
  })

  routes.teaching('POST', '/api/v3/lesson/problem/delay', ({ lesson, sockets, text, number }) => {
    // `limit` is the time to add, not the new total: with 20 seconds left, 45 makes 65. Bad input
    // throws before the push, so clients hear only of changes that took place.
    const problem = extend(sentProblem(lesson, text('problemId')), number('limit'))
    sockets.push(lesson.id, { op: 'extendtime', lessonid: lesson.id, problem })
  })

  routes.teaching('POST', '/api/v3/lesson/problem/finish', ({ lesson, sockets, text }) => {
    const sent = sentProblem(lesson, text('problemId'))
    finish(sent)
    // `dt` is the time of this message. The recorded end may be earlier, if the time had already
    // run out.
    sockets.push(lesson.id, { op: 'problemfinished', lessonid: lesson.id, prob: sent.id, dt: Date.now() })
  })
}

export function answerRoutes(routes: Router): void {
  for (const path of ['answer', 'retry'] as const) {
    routes.inLesson('POST', `/api/v3/lesson/problem/${path}`, ({ world, lesson, person, request, text }) => {
      const { result, dt } = request.fields
      // A retry delivers an answer given earlier, so it is judged by the client's time, though
      // never by one in the future. A missing `dt` becomes NaN, which passes the lesson check
      // below but is refused in `addAnswer`, where no comparison with NaN holds.
      const givenAt = path === 'retry' ? Math.min(Number(dt), Date.now()) : Date.now()
      if (lesson.endedAt && givenAt >= lesson.endedAt)
        throw new ServiceError(refusal.lessonOver, '已经下课了。')
      const role = roleIn(world, lesson, person)
      if (teaches(role)) throw new ServiceError(refusal.notAllowed, '老师不能作答')
      addAnswer(sentProblem(lesson, text('problemId')), { person, role }, result, givenAt)
    })
  }

  routes.inLesson('GET', '/api/v3/lesson/problem/fetch-answer', ({ lesson, person, text }) => {
    const sent = sentProblem(lesson, text('problem_id'))
    const { id, problem } = sent
    const answer = answerOf(sent, person)
    // The solution is attached only once a remark has been shared. Until then this value is falsy,
    // and spreading it adds nothing.
    const solution = sharedRemark(lesson, text('problem_id')) && {
      answer: problem.answer,
      blanks: problem.blanks,
    }
    // Without an answer, the reply is null before the solution is shared, and the solution with
    // score -1 afterwards.
    if (!answer) return solution ? { score: -1, isReview: false, ...solution } : null
    const review = reviewsOf(lesson).get(id)
    if (review)
      return { result: answer.result, score: peerScore(review, answer), isReview: true, ...solution }
    const earned = isCorrect(problem, answer) ? (problem.score ?? 0) : 0
    // `isCorrect` is false for every short answer, so without this case an ungraded one would look
    // like a score of 0.
    const score = problem.problemType === ProblemType.ShortAnswer ? -1 : earned
    return { result: answer.result, score, isReview: false, ...solution }
  })
}

export function resultRoutes(routes: Router): void {
  // Only checked-in people with the student role are counted, which matches the answers, as those
  // of auditors are kept apart.
  routes.teaching('GET', '/api/v3/lesson/problem/histogram', ({ world, lesson, text }) =>
    histogram(sentProblem(lesson, text('problem_id')), studentsIn(world, lesson).length),
  )

  routes.teaching('GET', '/api/v3/lesson/problem/choice-detail', ({ world, lesson, text }) =>
    choiceDetail(sentProblem(lesson, text('problem_id')), studentsIn(world, lesson)),
  )

  routes.teaching('GET', '/api/v3/lesson/problem/blank-detail', ({ lesson, text }) =>
    blankDetail(sentProblem(lesson, text('problem_id'))),
  )

  routes.teaching('POST', '/api/v3/lesson/share/screenshot', ({ lesson, sockets, text }) => {
    const url = text('url')
    // Other schemes and relative paths are refused before anything reaches the timeline.
    if (!/^https?:\/\//.test(url)) throw invalid('参数错误')
    const share = addToTimeline(lesson, { type: 'share', cat: 'capture', url })
    sockets.push(lesson.id, { op: 'sendcapture', lessonid: lesson.id, share })
  })
}
