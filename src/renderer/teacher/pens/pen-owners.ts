import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { universityOfLesson } from '@/renderer/features/lesson/university-of-lesson'
import type { Id } from '@/shared/records/id'

/** Which student has which pen now. */
export async function fetchPenOwners(lessonId: Id, university = universityOfLesson()) {
  const query = { uv_id: (await university) ?? '', lesson_id: lessonId }
  return callService('GET', API.device.get_pen_user_info_list, query)
}
