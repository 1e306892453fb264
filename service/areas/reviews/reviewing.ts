import { resultIdOf } from '../short-answers/short-answers'
import type { Behaviour } from '../simulated-class/student'
import { reviewsOf } from './reviews'

/** Every student who was given an answer grades it after some seconds, with half of the full score or more. */
export const reviewing: Behaviour = student => {
  const { dice, phone, options, lesson, person } = student
  const within = Number(options.answerWithin) || 9000

  student.on('launchreview', ({ review: { reviewid: reviewId, prob: problemId } }) => {
    const review = reviewsOf(lesson).get(String(problemId))
    const task = review?.tasks.get(person.id)
    if (!review || !task) return
    const reviewScore = Math.floor((dice.between([0.5, 1]) * (review.sent.problem.score ?? 0)) / 10) * 10
    const grade = { reviewId, problemId, problemResultId: resultIdOf(review.sent, task.answer), reviewScore }
    student.after([within / 10, within], () => phone.post('/api/v3/lesson/review/submit-review-score', grade))
  })
}
