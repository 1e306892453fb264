import type { Behaviour } from '../simulated-class/student'
import { findQuiz } from './papers'

/** Every student hands in each quiz after some seconds. The console call may set `answerWithin`, in milliseconds. */
export const takingQuizzes: Behaviour = student => {
  const { dice, phone, options, lesson } = student
  const within = Number(options.answerWithin) || 20_000
  const skill = dice.between([0.35, 1])

  student.on('newquiz', ({ quiz: { quiz: quizId } }) => {
    const choices = findQuiz(lesson, quizId).paper.questions.map(question =>
      question.answer !== undefined && dice.chance(skill)
        ? question.answer
        : dice.pick([...question.options.keys()]),
    )
    student.after([within / 10, within], () => phone.post('/phone/calls/hand-in', { quizId, choices }))
  })
}
