import { API } from '@/renderer/common/api'
import { callService, type CallFailure, type CallResult } from '@/renderer/common/call-service'
import { eventBus } from '@/renderer/common/event-bus'
import { createQueue } from '@/renderer/common/queue'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useToast } from '@/renderer/ui/use-toast'
import { onBeforeUnmount } from 'vue'
import { fetchPenOwners } from '../pen-owners'
import { readWriters } from '../stroke-storage'
import { readAllComments, remarksFor } from './comments'
import { markSent, markUnsent, readUnsent, type UnsentComments } from './unsent-comments'

/** Hands the comments on papers over to the service when the papers are closed. What it does not take waits for the next time. */
export function useCommentSender(): void {
  const { lessonId, onReady, onLeave, untilAnswered } = useLessonSession()
  const toast = useToast()
  /** The service keeps only the list that comes last. */
  const inOrder = createQueue()

  async function send(unsent: UnsentComments): Promise<CallResult<unknown>> {
    const { problemId, lessonId, universityId } = unsent
    const owners = await fetchPenOwners(lessonId, universityId)
    if (!owners.ok) return owners
    const writers = await readWriters(problemId).catch(() => [])
    const comments = await readAllComments(problemId)
    const remark_list = remarksFor(owners.data, writers, comments)
    // An empty list would take back what the students have.
    if (comments.length > 0 && remark_list.length === 0) return owners
    const body = { lesson_id: lessonId, lesson_problem_id: problemId, remark_list }
    const reply = await callService('POST', API.problem.add_subj_remark, body)
    if (reply.ok) await markSent(unsent)
    return reply
  }

  async function sendAll(): Promise<CallResult<unknown>> {
    let failure: CallFailure | undefined
    await inOrder(async () => {
      for (const unsent of await readUnsent(lessonId.value)) {
        const reply = await send(unsent)
        if (!reply.ok) failure = reply
      }
    })
    return failure ?? { ok: true, data: undefined }
  }

  eventBus.handle('DIGITAL_PEN_PROBLEM', {
    async 'papers-closed'({ problemId }) {
      // Unchanged ones too, as the pens may have changed hands.
      const comments = await readAllComments(problemId).catch(() => [])
      if (comments.length > 0) await markUnsent(problemId)
      const reply = await untilAnswered(sendAll)
      if (!reply.ok && reply.msg) toast({ message: reply.msg, type: 'error' })
    },
  })
  onReady(() => void untilAnswered(sendAll))
  onLeave(async () => void (await sendAll()))
  onBeforeUnmount(() => void sendAll())
}
