/*
 * Switches one tag on or off at the service and then mirrors that in the marks shared by the
 * lesson.
 */
import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { useFailureToast } from '@/renderer/ui/use-failure-toast'
import type { TagRecord } from '@/shared/endpoints/presentations'
import { markKey } from '../../marks'
import { useStudentLesson } from '../../student-lesson'

export function usePostTag() {
  const showFailure = useFailureToast()
  const { marks } = useStudentLesson()

  /** Flips a tag, which its cards then show. A failure is logged under `caller`. */
  return async (caller: string, tag: Omit<TagRecord, 'action'>): Promise<void> => {
    const key = markKey(tag)
    // A tag that is already marked sends 1, which takes it off again.
    const reply = await callService('POST', API.student.post_tag, { ...tag, action: marks.has(key) ? 1 : 0 })
    // `delete` returns false for a key that was absent, and only then is it added.
    if (reply.ok) return void (marks.delete(key) || marks.add(key))
    console.error(`${caller}:`, reply.message)
    showFailure(reply)
  }
}
