import { dispatchShared } from '@/renderer/common/dispatch-shared'
import type { Lesson } from '@/shared/records/lesson'
import { useStore } from '@/store'

/** On its way to the main process and back. */
let pending: Lesson | undefined

/**
 * Changes fields of the current lesson. The store has a change only when it comes back, so a second one made
 * from the store's record would undo the first.
 */
export async function changeLesson(changes: Partial<Lesson>): Promise<void> {
  const lesson = pending ?? useStore().state.lesson
  if (!lesson) return
  const changed = { ...lesson, ...changes }
  pending = changed
  await dispatchShared('setLesson', changed)
  if (pending === changed) pending = undefined
}
