/*
 * Asks the device service for the pen assignments of a lesson, looking up the lesson's university
 * when the caller passes none or an empty id.
 */
import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { universityOfLesson } from '@/renderer/features/lesson/university-of-lesson'
import type { Id } from '@/shared/records/id'

/** Which student has which pen now. */
export async function fetchPenOwners(lessonId: Id, university?: Id) {
  const uv_id = (university || (await universityOfLesson())) ?? ''
  return callService('GET', API.device.get_pen_user_info_list, { uv_id, lesson_id: lessonId })
}
