/**
 * The problems whose comments on paper the service does not have as they are now. They are remembered in local storage until it
 * has them, whatever happens to the page or the client.
 */
import { serviceNow } from '@/renderer/common/service-time'
import { storedAnswers } from '@/renderer/common/stored-answers'
import { sameId, type Id } from '@/shared/records/id'
import { useStore } from '@/store'

export interface UnsentComments {
  lesson_id: Id
  lesson_problem_id: Id
  uv_id: Id | undefined
  /** When they were changed last. */
  dt: number
}

const { read, write } = storedAnswers<UnsentComments>('pen_comments', 24 * 3_600_000)

export const unsentComments = {
  of: (lessonId: Id) => read().filter(({ lesson_id }) => sameId(lesson_id, lessonId)),
  /** Call it before they change. */
  add(problemId: Id): void {
    const { lesson } = useStore().state
    if (!lesson?.lessonId || !problemId) return
    const ids = { lesson_id: lesson.lessonId, lesson_problem_id: problemId, uv_id: lesson.universityId }
    const others = read().filter(({ lesson_problem_id }) => !sameId(lesson_problem_id, problemId))
    write([...others, { ...ids, dt: serviceNow() }])
  },
  /** Unless they have changed again meanwhile. */
  remove: ({ lesson_problem_id, dt }: UnsentComments) =>
    write(read().filter(other => other.dt !== dt || !sameId(other.lesson_problem_id, lesson_problem_id))),
}
