import { dispatchShared } from '@/renderer/common/dispatch-shared'
import type { Lesson } from '@/shared/records/lesson'
import { useStore } from '@/store'

/** Changes that the main process has not echoed yet. */
let pending: Lesson | undefined

/**
 * Updates fields of the current lesson. The store applies a change only when the main process echoes it, so a
 * second update based on the store's record would undo the first.
 */
export async function changeLesson(changes: Partial<Lesson>): Promise<void> {
  const lesson = pending ?? useStore().state.lesson
  if (!lesson) return
  const changed = { ...lesson, ...changes }
  pending = changed
  await dispatchShared('setLesson', changed)
  if (pending === changed) pending = undefined
}
