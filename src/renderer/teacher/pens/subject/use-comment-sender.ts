import { API } from '@/renderer/common/api'
import { callService, type CallResult } from '@/renderer/common/call-service'
import { eventBus } from '@/renderer/common/event-bus'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useToast } from '@/renderer/ui/use-toast'
import { onBeforeUnmount } from 'vue'
import { fetchPenOwners } from '../pen-owners'
import { readWriters } from '../stroke-storage'
import { readAllComments, remarksFor } from './comments'
import { unsentComments, type UnsentComments } from './unsent-comments'

/** Hands the comments on papers over to the service when the papers are closed. What it does not take waits for the next time. */
export function useCommentSender(): void {
  const { lessonId, onReady, onLeave, untilAnswered } = useLessonSession()
  const toast = useToast()

  async function send(unsent: UnsentComments): Promise<CallResult<unknown>> {
    const { lesson_id, lesson_problem_id, uv_id } = unsent
    const owners = await fetchPenOwners(lesson_id, uv_id)
    if (!owners.ok) return owners
    const writers = await readWriters(String(lesson_problem_id)).catch(() => [])
    const comments = await readAllComments(lesson_problem_id)
    const remark_list = remarksFor(owners.data, writers, comments)
    // The service keeps only the list that comes last, so an empty one takes everything back.
    if (comments.length > 0 && remark_list.length === 0) return owners
    const body = { lesson_id, lesson_problem_id, remark_list }
    const reply = await callService('POST', API.problem.add_subj_remark, body)
    if (reply.ok) unsentComments.remove(unsent)
    else if (!reply.isTemporary && reply.msg) toast({ message: reply.msg, type: 'error' })
    return reply
  }

  /** If the database fails, they stay for the next time. */
  const sendAll = (repeat: typeof untilAnswered = call => call()) =>
    Promise.allSettled(unsentComments.of(lessonId.value).map(unsent => repeat(() => send(unsent))))

  onReady(() => void sendAll(untilAnswered))
  eventBus.handle('DIGITAL_PEN_PROBLEM', {
    async 'subject-problem-visible-change'({ visible, problemId }) {
      if (visible || !problemId) return
      // Unchanged ones too, as the pens may have changed hands.
      const comments = await readAllComments(problemId).catch(() => [])
      if (comments.length > 0) unsentComments.add(problemId)
      void sendAll(untilAnswered)
    },
  })
  onLeave(async () => void (await sendAll()))
  onBeforeUnmount(() => void sendAll())
}
