/**
 * Answers from the answer cards that the service has not taken yet. They wait on disk: if they went with the page, neither the
 * student nor the teacher would notice.
 */
import { storedAnswers } from '@/renderer/common/stored-answers'
import type { RequestOf } from '@/shared/endpoints'
import { sameId } from '@/shared/records/id'

export type PenAnswer = RequestOf<'POST', '/api/v3/vote-machine/answer-lesson-problem'>

// A lesson that is over takes no answers.
const { read, write } = await storedAnswers<PenAnswer>('pen_answers', 24 * 3_600_000)

const isSame = (one: PenAnswer, other: PenAnswer) => one.device_id === other.device_id && one.dt === other.dt

export const unsentAnswers = {
  read,
  has: (answer: PenAnswer) => read().some(other => isSame(other, answer)),
  /** It replaces an earlier answer to the same problem. */
  add(answer: PenAnswer): void {
    const isEarlier = ({ device_id, lesson_problem_id }: PenAnswer) =>
      device_id === answer.device_id && sameId(lesson_problem_id, answer.lesson_problem_id)
    write([...read().filter(other => !isEarlier(other)), answer])
  },
  remove: (answer: PenAnswer) => write(read().filter(other => !isSame(other, answer))),
}
