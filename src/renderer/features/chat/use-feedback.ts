/*
 * Loads and sends the feedback on a single reply of one agent, both through `callService`. The
 * agent's ids are read once, when the composable is called, so another agent needs another call.
 */
import { API, fillAddress } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import type { ReplyFeedback } from '@/shared/endpoints/ai-agents'
import type { AIAgent, ChatMessage } from '@/shared/records/ai'

/** What a teacher finds wrong with an agent's reply. Failures are logged and give undefined. */
export function useFeedback({ id: agent_id, university_id = 0 }: AIAgent) {
  async function fetchFeedback({ id }: ChatMessage): Promise<ReplyFeedback | undefined> {
    const address = fillAddress(API.get_feedback, { agent_id })
    const reply = await callService('GET', address, { university_id, answer_record_id: id })
    if (!reply.ok) console.error('getFeedback:', reply.message)
    return reply.data ?? undefined
  }

  async function sendFeedback(form: ReplyFeedback, msg: ChatMessage): Promise<ReplyFeedback | undefined> {
    // Keys after `...form` win over the same keys in the form. `promptId` names the question that
    // the reply answers, so the message has to be a reply.
    const reply = await callService('POST', fillAddress(API.send_feedback, { agent_id, university_id }), {
      ...form,
      is_add_to_answer_lib: false,
      agent_id,
      question_record_id: msg.promptId,
      answer_record_id: msg.id,
    })
    if (!reply.ok) console.error('sendFeedback:', reply.message)
    return reply.data
  }

  return { fetchFeedback, sendFeedback }
}
