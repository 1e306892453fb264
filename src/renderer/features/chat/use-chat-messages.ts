import type { SendMessageRequest } from '@/shared/endpoints/ai-agents'
import type { AIAgent, ChatMessage } from '@/shared/records/ai'
import { sameId, type Id } from '@/shared/records/id'
import { nextTick, watch } from 'vue'
import type { useAgentConversation } from './use-agent-conversation'
import type { useStreamChat } from './use-stream-chat'

export interface Question {
  prompt: string
  templateId?: Id
}

/** A chat page's messages: the conversation's history, and what was said since the page opened. */
export function useChatMessages(
  {
    conversations,
    currentConversationId,
    chatHistory,
    selectAgent,
  }: Pick<
    ReturnType<typeof useAgentConversation>,
    'conversations' | 'currentConversationId' | 'chatHistory' | 'selectAgent'
  >,
  { msgList, streaming, regenerate, stop }: ReturnType<typeof useStreamChat>,
  requestOf: (question: Question) => SendMessageRequest,
) {
  const indexOf = (id: Id | undefined) => msgList.value.findIndex(message => sameId(message.id, id))

  function handleRegenerate(id: Id): void {
    const index = indexOf(id)
    const promptId = msgList.value[index]?.promptId
    const question = promptId ? msgList.value[indexOf(promptId)] : undefined
    if (streaming.value || index < 1 || !promptId || !question?.content) return
    const { content: prompt, templateId } = question
    regenerate(requestOf({ prompt, templateId }), { index, promptId, prompt })
    msgList.value.splice(index, 1)
  }

  /** The new agent's conversations and messages fill the empty lists. */
  function changeAgent(agent: AIAgent): Promise<void> {
    if (streaming.value) stop()
    const selected = selectAgent(agent)
    conversations.value = []
    currentConversationId.value = null
    msgList.value = []
    return selected
  }

  /** Puts a page of the history in front and keeps in view what was there. */
  async function appendMessages(records: ChatMessage[]): Promise<void> {
    const shown = msgList.value
    const newest = { ...records.at(-1)!, visibleRegenerate: true }
    msgList.value = shown.length > 0 ? [...records, ...shown] : [...records.slice(0, -1), newest]
    const anchor = shown.length === 0 ? newest : shown.length > 1 ? shown[0] : undefined
    await nextTick()
    if (anchor) document.getElementById(String(anchor.id))?.scrollIntoView()
  }
  watch(
    () => chatHistory.value.records,
    records => records.length > 0 && void appendMessages(records),
  )

  return { indexOf, handleRegenerate, changeAgent }
}
