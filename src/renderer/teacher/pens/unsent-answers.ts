/**
 * Answers from the answer cards that the service has not taken yet. They wait in local storage: if they went with the page,
 * neither the student nor the teacher would notice.
 */
import { storedAnswers } from '@/renderer/common/stored-answers'
import type { RequestOf } from '@/shared/endpoints'

export type PenAnswer = RequestOf<'POST', '/api/v3/vote-machine/answer-lesson-problem'>

// A lesson that is over takes no answers.
const { read, write } = storedAnswers<PenAnswer>('pen_answers', 24 * 3_600_000)

export const unsentAnswers = {
  read,
  add: (answer: PenAnswer) => write([...read(), answer]),
  remove: ({ device_id, dt }: PenAnswer) =>
    write(read().filter(other => other.device_id !== device_id || other.dt !== dt)),
}
