import { ulid } from '@/renderer/common/ulid'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import { MessageRole } from '@/shared/ai-constants'
import type { SendMessageRequest } from '@/shared/endpoints/ai-agents'
import type { AIAgent, ChatMessage, Conversation } from '@/shared/records/ai'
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
    currAgent,
    currentConversationId,
    chatHistory,
    fetchChatHistoryMsg,
    selectAgent,
    selectConversation,
  }: ReturnType<typeof useAgentConversation>,
  { msgList, streaming, streamingError, send, regenerate, stop }: ReturnType<typeof useStreamChat>,
  {
    requestOf,
    selectFirstAgent,
  }: { requestOf: (question: Question) => SendMessageRequest; selectFirstAgent: () => Promise<void> },
) {
  const { t } = useI18n()
  const toast = useToast()

  /** Questions from before the conversation was open. They are shown already, and sent one after the other. */
  let early: { request: SendMessageRequest; shownAs: Id }[] = []
  let openings = 0

  async function whileOpening(opening: Promise<void>): Promise<void> {
    openings++
    await opening
    openings--
    if (early.length === 0 || openings > 0 || currentConversationId.value) return
    const message = t('AI.ServeErrorTip')
    streamingError.value = message
    toast({ type: 'error', message })
    early = [] // still in view, so that they can be copied
  }

  const openConversation = () => whileOpening(selectFirstAgent())

  /** After a failure. */
  function reload(): Promise<void> {
    if (currentConversationId.value) return fetchChatHistoryMsg(currentConversationId.value)
    return currAgent.value ? changeAgent(currAgent.value) : openConversation()
  }

  function sendMsg(question: Question): void {
    if (!question.prompt) return
    const request = requestOf(question)
    if (request.conversationId && early.length === 0) return send(request)
    // The conversation could not be opened: try again.
    if (openings === 0 && !request.conversationId) void reload()
    streamingError.value = ''
    const { content, template_id } = request.messageInfo
    const shownAs = ulid()
    const templateId = Number(template_id) || 0
    msgList.value.push({ id: shownAs, role: MessageRole.USER, content, templateId, dt: Date.now() })
    early.push({ request, shownAs })
  }

  watch([currentConversationId, streaming], ([conversationId, isStreaming]) => {
    const next = conversationId && !isStreaming && early.shift()
    if (!next) return
    msgList.value.splice(indexOf(next.shownAs), 1)
    send({ ...next.request, conversationId })
  })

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

  function change(open: () => Promise<void>): Promise<void> {
    early = []
    if (streaming.value) stop()
    msgList.value = []
    return whileOpening(open())
  }
  const changeAgent = (agent: AIAgent) => change(() => selectAgent(agent))
  const setCurrentConversation = ({ id }: Conversation) => change(() => selectConversation(id))

  /**
   * Puts a page of the history in front and keeps in view what was there. Pages are counted from the newest message,
   * so what was said since the page opened moves older messages into the next page again.
   */
  async function appendMessages(page: ChatMessage[]): Promise<void> {
    const shown = msgList.value
    const records = page.filter(({ id }) => indexOf(id) < 0)
    if (records.length === 0) return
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

  return {
    indexOf,
    whileOpening,
    openConversation,
    reload,
    sendMsg,
    handleRegenerate,
    changeAgent,
    setCurrentConversation,
  }
}
