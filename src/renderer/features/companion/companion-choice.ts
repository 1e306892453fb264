import { storageAvailable } from '@/renderer/common/common-utils'
import { LECTURE_ASSISTANT_LESSON_KEY } from '@/shared/ai-constants'
import { sameId, type Id } from '@/shared/records/id'

/** The lesson that starts with the companion, until it has started. */
let startingLesson: Id | undefined

/** The teacher starts the lesson with the companion on. It takes this agent, also when it is opened later. */
export function startWithCompanion(lessonId: Id, agentId: number): void {
  startingLesson = lessonId
  if (storageAvailable(localStorage)) {
    localStorage.setItem(`${LECTURE_ASSISTANT_LESSON_KEY}${lessonId}`, String(agentId))
  }
}

/** True once for such a lesson. */
export function startsWithCompanion(lessonId: Id): boolean {
  const starts = sameId(startingLesson, lessonId)
  startingLesson = undefined
  return starts
}
