import { teaches } from '@/shared/constants'
import { refusal, ServiceError } from '../../core/errors'
import type { Router } from '../../core/router'
import { roleIn } from '../lessons/lessons'
import { addEvent, addToTimeline } from '../timeline/timeline'
import { findQuiz, handIn, isAllPoll, listing, papersIn, publish, quizzesOf, statistics } from './papers'

export function teacherRoutes(routes: Router): void {
  routes.teaching('GET', '/api/v3/lesson/quiz/list', ({ world, lesson, person }) =>
    listing(world, lesson, person),
  )

  routes.teaching('GET', '/api/v3/lesson/quiz/dir', ({ world, lesson, person, number }) => ({
    paper: papersIn(world, lesson, person, number('dir_id') ?? 0),
  }))

  routes.teaching('POST', '/api/v3/lesson/quiz/publish', ({ world, lesson, person, sockets, text }) => {
    const { id, paper } = publish(world, lesson, person, text('paperId'))
    const { title, questions } = paper
    const quiz = addToTimeline(lesson, { type: 'quiz', quiz: id, title, total: questions.length })
    sockets.push(lesson.id, { op: 'newquiz', lessonid: lesson.id, quiz })
    return { quizId: id }
  })

  routes.teaching('POST', '/api/v3/lesson/quiz/finish', ({ lesson, sockets, text }) => {
    const quiz = findQuiz(lesson, text('quizId'))
    if (!quiz.finishedAt) {
      quiz.finishedAt = Date.now()
      const event = addEvent(lesson, 'QUIZ_FINISH', quiz.paper.title)
      sockets.push(lesson.id, { op: 'quizfinished', lessonid: lesson.id, quizid: quiz.id, event })
    }
    return { quizId: quiz.id }
  })

  routes.teaching('GET', '/api/v3/lesson/quiz/lesson_quiz_results', ({ world, lesson, text }) =>
    statistics(world, lesson, findQuiz(lesson, text('quiz_id'))),
  )
}

export function studentRoutes(routes: Router): void {
  routes.inLesson('GET', '/api/v3/lesson/quiz/status', ({ lesson, person }) => ({
    answered: quizzesOf(lesson).flatMap(({ id, scores }) => (scores.has(person.id) ? [id] : [])),
  }))
}

/** Students take a quiz on a web page of the service, for which the phone stands in. */
export function phoneRoutes(routes: Router): void {
  routes.inLesson('GET', '/phone/calls/quizzes', ({ lesson, person }) => ({
    quizzes: quizzesOf(lesson).map(({ id, paper, finishedAt, scores }) => ({
      id,
      title: paper.title,
      questions: paper.questions.map(({ body, options }) => ({ body, options })),
      finished: finishedAt !== undefined,
      handedIn: scores.has(person.id),
      score: isAllPoll(paper) ? undefined : scores.get(person.id),
    })),
  }))

  routes.inLesson('POST', '/phone/calls/hand-in', ({ world, lesson, person, request, text }) => {
    if (lesson.endedAt) throw new ServiceError(refusal.lessonOver, '已经下课了。')
    if (teaches(roleIn(world, lesson, person))) throw new ServiceError(refusal.notAllowed, '老师不能作答')
    handIn(findQuiz(lesson, text('quizId')), person, request.fields.choices)
    return {}
  })
}
