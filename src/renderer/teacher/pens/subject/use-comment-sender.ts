import { API } from '@/renderer/common/api'
import { callService, type CallFailure, type CallResult } from '@/renderer/common/call-service'
import { eventBus } from '@/renderer/common/event-bus'
import { createQueue } from '@/renderer/common/queue'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useToast } from '@/renderer/ui/use-toast'
import { sameId } from '@/shared/records/id'
import { useStore } from '@/store'
import { onBeforeUnmount } from 'vue'
import { fetchPenOwners } from '../pen-owners'
import { readAllComments, remarksFor } from './comments'
import { markSent, markUnsent, readUnsent, type UnsentComments } from './unsent-comments'

/** The service keeps only the list that comes last. */
const inOrder = createQueue()

/** Hands the comments on papers over to the service when the papers are closed. What it does not take waits for the next time. */
export function useCommentSender(): void {
  const { lessonId, onReady, onLeave, untilAnswered } = useLessonSession()
  const { state } = useStore()
  const toast = useToast()

  async function send(unsent: UnsentComments): Promise<CallResult<unknown>> {
    const { problemId, lessonId: lesson_id } = unsent
    const owners = await fetchPenOwners(lesson_id, unsent.universityId)
    if (!owners.ok) return owners
    const comments = await readAllComments(problemId)
    const remark_list = remarksFor(owners.data, comments)
    // An empty list would take back what the students have.
    if (comments.length > 0 && remark_list.length === 0) return owners
    const body = { lesson_id, lesson_problem_id: problemId, remark_list }
    const reply = await callService('POST', API.problem.add_subj_remark, body)
    if (reply.ok) await markSent(unsent)
    return reply
  }

  /** Fails if it is worth trying again. A refusal is told, and then waits until the papers are opened again. */
  async function sendAll(): Promise<CallResult<unknown>> {
    let failure: CallFailure | undefined
    await inOrder(async () => {
      for (const unsent of await readUnsent(lessonId.value)) {
        const reply = await send(unsent)
        if (reply.ok) continue
        if (reply.isTemporary) failure = reply
        // After leaving, it may be the next lesson's token that is refused.
        if (!reply.isFinal || !sameId(state.lesson?.lessonId, unsent.lessonId)) continue
        await markSent(unsent)
        if (reply.msg) toast({ message: reply.msg, type: 'error' })
      }
    })
    return failure ?? { ok: true, data: undefined }
  }

  eventBus.handle('DIGITAL_PEN_PROBLEM', {
    async 'subject-problem-visible-change'({ visible, problemId }) {
      if (!visible || !problemId) return
      // Unchanged ones are sent again, as the pens may have changed hands.
      const comments = await readAllComments(problemId).catch(() => [])
      if (comments.length > 0) await markUnsent(problemId)
    },
    'papers-closed': () => void untilAnswered(sendAll),
  })
  onReady(() => void untilAnswered(sendAll))
  onLeave(async () => void (await sendAll()))
  onBeforeUnmount(() => void sendAll())
}
