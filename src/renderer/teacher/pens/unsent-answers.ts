/**
 * Answers from the answer cards that the service has not taken yet. They wait in local storage: if they went with the page,
 * neither the student nor the teacher would notice.
 */
import { serviceNow } from '@/renderer/common/service-time'
import type { RequestOf } from '@/shared/endpoints'

export type PenAnswer = RequestOf<'POST', '/api/v3/vote-machine/answer-lesson-problem'>

const storageKey = 'pen_answers'
/** A lesson that is over takes no answers. */
const maxAge = 24 * 3_600_000

function read(): PenAnswer[] {
  try {
    const answers = JSON.parse(localStorage.getItem(storageKey) ?? '[]') as PenAnswer[]
    return answers.filter(({ dt }) => serviceNow() - dt < maxAge)
  } catch {
    return []
  }
}

function write(answers: PenAnswer[]): void {
  try {
    localStorage.setItem(storageKey, JSON.stringify(answers))
  } catch (error) {
    console.error('[pen_answers] exception:%s', error)
  }
}

export const unsentAnswers = {
  read,
  add: (answer: PenAnswer) => write([...read(), answer]),
  remove: ({ device_id, dt }: PenAnswer) =>
    write(read().filter(other => other.device_id !== device_id || other.dt !== dt)),
}
