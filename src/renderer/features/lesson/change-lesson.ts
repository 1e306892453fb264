import { dispatchShared } from '@/renderer/common/dispatch-shared'
import type { Lesson } from '@/shared/records/lesson'

/** Updates fields of the current lesson, in every window. */
export const changeLesson = (changes: Partial<Lesson>): Promise<void> =>
  dispatchShared('changeLesson', changes)
