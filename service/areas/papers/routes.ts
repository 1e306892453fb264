/*
 * Connects the quiz endpoints of teachers, students in a lesson and the phone page to the
 * functions that keep papers and quizzes. A teacher publishes a paper, which puts a quiz on the
 * lesson's timeline and announces it over the sockets. Students then hand in their choices, and
 * finishing the quiz adds an event and a second message. The quiz is looked up in the lesson of
 * the call.
 */
import type { Router } from '../../core/router'
import { addEvent, addToTimeline } from '../timeline/timeline'
import { findQuiz, listing, papersIn, publish, quizzesOf, statistics } from './papers'
import { handInAs, quizSheet } from './student-quiz'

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
    // Sent after publishing and the timeline entry, because a listener may look the quiz up at
    // once, as the simulated student does with `quiz.quiz`.
    sockets.push(lesson.id, { op: 'newquiz', lessonid: lesson.id, quiz })
    return { quizId: id }
  })

  routes.teaching('POST', '/api/v3/lesson/quiz/finish', ({ lesson, sockets, text }) => {
    const quiz = findQuiz(lesson, text('quizId'))
    // A repeated call finds `finishedAt` set and just returns the id, so the first time stands and
    // no second event or message goes out.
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
  // Tests for an entry and not for its value, so a score of 0 still counts as answered.
  routes.inLesson('GET', '/api/v3/lesson/quiz/status', ({ lesson, person }) => ({
    answered: quizzesOf(lesson).flatMap(({ id, scores }) => (scores.has(person.id) ? [id] : [])),
  }))
}

/** Students take a quiz on a web page of the service, for which the phone stands in. */
export function phoneRoutes(routes: Router): void {
  routes.inLesson('GET', '/phone/calls/quizzes', ({ lesson, person }) => ({
    quizzes: quizzesOf(lesson).map(quiz => quizSheet(quiz, person)),
  }))

  routes.inLesson('POST', '/phone/calls/hand-in', call => handInAs(call, call.lesson, call.text('quizId')))
}
