/**
 * The problems whose comments on paper the service does not have as they are now, each until it has them. In a database like the
 * comments themselves: after a crash, local storage has lost its last minute.
 */
import { sameId, type Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { Dexie, type EntityTable } from 'dexie'

export interface UnsentComments {
  problemId: string
  lessonId: Id
  /** A colleague who uses this computer sends their own. */
  teacherId: Id | undefined
  universityId: Id | undefined
  changedAt: number
}

const database = new Dexie('UnsentComments') as Dexie & { problems: EntityTable<UnsentComments, 'problemId'> }
database.version(1).stores({ problems: 'problemId' })

export function readUnsent(lesson: Id) {
  const teacher = useStore().state.user?.id
  return database.problems
    .filter(({ lessonId, teacherId }) => sameId(lessonId, lesson) && sameId(teacherId, teacher))
    .toArray()
}

export async function markUnsent(problemId: Id): Promise<void> {
  const { lesson, user } = useStore().state
  const { lessonId, universityId } = lesson ?? {}
  if (!lessonId) return
  await database.problems
    .put({
      problemId: String(problemId),
      lessonId,
      teacherId: user?.id,
      universityId,
      changedAt: performance.now(),
    })
    .catch(error => console.error('[unsent comments] exception:%s', error))
}

/** Unless they have changed again meanwhile. */
export const markSent = ({ problemId, changedAt }: UnsentComments) =>
  database.problems
    .where({ problemId })
    .and(unsent => unsent.changedAt === changedAt)
    .delete()
