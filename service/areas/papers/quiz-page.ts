import { sameId } from '@/shared/records/id'
import { goTo, type Router, type SignedInCall } from '../../core/router'
import { invalid } from '../presentations/presentations'
import { findQuiz, quizzesOf } from './papers'
import { handInAs, quizSheet } from './student-quiz'

/** The page has the session's cookie but no bearer, so the lesson follows from the quiz. */
function lessonOfQuiz({ world, person, text }: SignedInCall) {
  const lesson = [...world.lessons.values()].find(one =>
    quizzesOf(one).some(({ id }) => sameId(id, text('id'))),
  )
  if (!lesson?.checkins.has(person.id)) throw invalid('试卷不存在')
  return lesson
}

/** The web page on which the desktop client's students take a quiz, and its calls. */
export function quizPageRoutes(routes: Router): void {
  // A page, so it is not among the declared endpoints.
  const page: string = '/v/quiz/quiz_result/{id}'
  routes.open('GET', page, call => goTo(call, `${call.request.base}/quiz/?id=${call.number('id')}`))

  routes.signedIn('GET', '/quiz/calls/{id}', call =>
    quizSheet(findQuiz(lessonOfQuiz(call), call.text('id')), call.person),
  )

  routes.signedIn('POST', '/quiz/calls/{id}', call => handInAs(call, lessonOfQuiz(call), call.text('id')))
}
