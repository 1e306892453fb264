import { eventBus } from '@/renderer/common/event-bus'
import { useAgentConversation } from '@/renderer/features/chat/use-agent-conversation'
import { useStreamChat } from '@/renderer/features/chat/use-stream-chat'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import { FeedbackValue } from '@/shared/ai-constants'
import type { AIAgent, ChatMessage, Conversation } from '@/shared/records/ai'
import { sameId, type Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { nextTick, onScopeDispose, shallowRef, watch } from 'vue'

interface Question {
  prompt: string
  templateId?: Id
}

/** The agent, its conversation about the presentation, and the messages that the page shows. */
export function useAssistantChat(title: string | undefined) {
  const { t } = useI18n()
  const toast = useToast()
  const { dispatch } = useStore()
  const conversation = useAgentConversation({ title })
  const stream = useStreamChat()
  const { currAgent, capability, conversations, currentConversationId, chatHistory } = conversation
  const { msgList, streaming } = stream
  /** The reply that the teacher has just rated bad. */
  const feedbackMsg = shallowRef<ChatMessage | null>(null)

  const indexOf = (id: Id | undefined) => msgList.value.findIndex(message => sameId(message.id, id))

  const requestFor = (content: string, templateId: Id = 0) => ({
    messageInfo: { template_id: templateId, source: 0 as const, content },
    conversationId: currentConversationId.value,
  })

  /** Asked before there was a conversation; it is sent once there is one. */
  let early: Question | undefined
  let openings = 0

  async function whileOpening(opening: Promise<void>): Promise<void> {
    openings++
    await opening
    openings--
    if (early && openings === 0 && !currentConversationId.value) {
      toast({ type: 'error', message: t('AI.ServeErrorTip') })
    }
  }

  function sendMsg(question: Question): void {
    const { prompt, templateId } = question
    if (currentConversationId.value) {
      if (prompt) stream.send(requestFor(prompt, templateId))
      return
    }
    // The conversation could not be opened: try again.
    if (openings === 0 && currAgent.value) changeAgent(currAgent.value)
    early = question
  }

  watch(currentConversationId, id => {
    if (!id || !early) return
    sendMsg(early)
    early = undefined
  })

  function handleRegenerate(id: Id): void {
    const index = indexOf(id)
    const promptId = msgList.value[index]?.promptId
    const question = promptId ? msgList.value[indexOf(promptId)] : undefined
    if (streaming.value || index < 1 || !promptId || !question?.content) return
    const { content, templateId } = question
    stream.regenerate(requestFor(content, templateId), { index, promptId, prompt: content })
    msgList.value.splice(index, 1)
  }

  function setFeedback({ id, feedback }: { id: Id; feedback: FeedbackValue }): void {
    const message = msgList.value[indexOf(id)]
    if (!message) return
    message.feedback = feedback
    void conversation.setFeedbackLike({ ...message })
    if (feedback === FeedbackValue.BAD) feedbackMsg.value = { ...message }
  }

  function setCurrentConversation({ id }: Conversation): void {
    if (streaming.value) stream.stop()
    currentConversationId.value = id
    void conversation.fetchChatHistoryMsg(id)
    msgList.value = []
  }

  function deleteConversation(deleted: Conversation): void {
    if (streaming.value && sameId(deleted.id, currentConversationId.value)) stream.stop()
    void conversation.deleteConversation(deleted, msgList)
  }

  /** The new agent's conversations and messages fill the empty lists. */
  function changeAgent(agent: AIAgent): void {
    if (streaming.value) stream.stop()
    early = undefined
    void whileOpening(conversation.selectAgent(agent))
    conversations.value = []
    currentConversationId.value = null
    msgList.value = []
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
  // The history panel and the command centre read these.
  watch(currentConversationId, id => id && dispatch('assistant/setCurrConversationId', id))
  watch(
    () => conversations.value.length,
    () => dispatch('assistant/setConversations', [...conversations.value]),
  )
  watch(
    () => capability.value.commandPromptList,
    list => dispatch('assistant/setCommandPromptList', list),
  )

  const stopListening = eventBus.on('AI_ASSISTANT', ({ command, val }) => {
    if (command === 'Regenerate') handleRegenerate(val.id)
    else if (command === 'Feedback') setFeedback(val)
    else if (command === 'LoadPrevPage') void conversation.getPrevChatMessages()
    else if (command === 'ChangeConversation') setCurrentConversation(val)
    else if (command === 'DeleteConversation') deleteConversation(val)
  })
  onScopeDispose(stopListening)

  const initAssistant = (agents: AIAgent[]) => whileOpening(conversation.initAssistant(agents))

  return { ...conversation, ...stream, initAssistant, feedbackMsg, sendMsg, changeAgent }
}
