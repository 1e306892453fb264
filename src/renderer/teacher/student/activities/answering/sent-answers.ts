/** The answers that students have submitted and the service has not taken yet. On disk they survive a restart. */
import { storedAnswers } from '@/renderer/common/stored-answers'
import type { AnswerRecord } from '@/shared/endpoints/problems'
import { sameId, type Id } from '@/shared/records/id'
import { computed, ref, watch } from 'vue'

/** The answer path names neither lesson nor user, so each answer says whose it is. */
export interface Owner {
  lessonId: Id
  userId: Id
}

export interface SentAnswer extends AnswerRecord, Owner {
  /**
   * - sending: from the press until the service has an answer
   * - overtaken: a team mate has answered meanwhile, and the student has to decide
   * - refused: it is the student's draft again
   */
  state: 'sending' | 'overtaken' | 'refused'
  /** When the team answer was submitted that the student replaces. */
  replaces?: number
  /** When a team answer was submitted that the student doesn't know of. */
  overtakenAt?: number
  /** How often it could not be sent. */
  retry_times: number
  /** Its picture is still a file, which is among the `answerPictures` and has to be uploaded first. */
  hasFile?: boolean
}

/** Those of lessons that were never entered again are dropped after a week. */
export const maxAge = 7 * 24 * 3_600_000
const { read, write } = await storedAnswers<SentAnswer>('answer_problem', maxAge)

/** One user's answers in one lesson, at most one to each problem. */
export function useSentAnswers(owner: () => Owner) {
  const all = ref<SentAnswer[]>([])

  /** Replaces an earlier answer to the same problem. */
  function add(answer: SentAnswer): SentAnswer {
    const isEarlier = ({ problemId, lessonId, userId }: SentAnswer) =>
      sameId(problemId, answer.problemId) &&
      sameId(lessonId, answer.lessonId) &&
      sameId(userId, answer.userId)
    all.value = [...all.value.filter(other => !isEarlier(other)), answer]
    return all.value.at(-1)!
  }

  // An attempt that the program's end has cut off has failed. Older versions stored no state.
  for (const answer of read()) add({ ...answer, state: 'sending', retry_times: answer.retry_times + 1 })
  watch(all, answers => write(answers.filter(({ state }) => state !== 'refused')), {
    deep: true,
    flush: 'sync',
  })

  const own = computed(() => {
    const { lessonId, userId } = owner()
    return all.value.filter(answer => sameId(answer.lessonId, lessonId) && sameId(answer.userId, userId))
  })
  return {
    own,
    answerTo: (problemId?: Id) => own.value.find(answer => sameId(answer.problemId, problemId)),
    add,
    /** False once it was replaced or removed. */
    has: (answer: SentAnswer) => all.value.includes(answer),
    remove: (answer?: SentAnswer) => void (all.value = all.value.filter(other => other !== answer)),
  }
}
