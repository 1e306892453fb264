/*
 * Joins the agent's conversation, the reply stream and the message list into the one object that
 * the chat page uses. The conversation and the stream come first because the message list is built
 * on both. Watchers copy the current conversation, the list of conversations and the prompts into
 * the store, while requests from elsewhere come in over the event bus and run the same functions
 * as the page does.
 */
import { eventBus } from '@/renderer/common/event-bus'
import { useAgentConversation } from '@/renderer/features/chat/use-agent-conversation'
import { useChatMessages, type Question } from '@/renderer/features/chat/use-chat-messages'
import { useStreamChat } from '@/renderer/features/chat/use-stream-chat'
import { FeedbackValue } from '@/shared/ai-constants'
import type { AIAgent, ChatMessage, Conversation } from '@/shared/records/ai'
import { sameId, type Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { shallowRef, watch } from 'vue'

/** The agent, its conversation about the presentation, and the messages that the page shows. */
export function useAssistantChat(title: string | undefined) {
  const { state, dispatch } = useStore()
  const conversation = useAgentConversation({ title })
  const stream = useStreamChat()
  const { capability, conversations, currentConversationId } = conversation
  const { msgList, streaming } = stream
  /** The reply that the teacher has just rated bad. */
  const feedbackMsg = shallowRef<ChatMessage | null>(null)

  // The conversation is read at each call, so a question goes to the one that is current when its
  // request is built. A question without a template is sent with 0.
  const requestOf = ({ prompt: content, templateId = 0 }: Question) => ({
    messageInfo: { template_id: templateId, source: 0 as const, content },
    conversationId: currentConversationId.value,
  })
  const messages = useChatMessages(conversation, stream, {
    requestOf,
    selectFirstAgent: () => conversation.initAssistant(state.agents as AIAgent[]),
  })
  const { openConversation, reload, sendMsg, changeAgent } = messages

  async function setFeedback({ id, feedback }: { id: Id; feedback: FeedbackValue }): Promise<void> {
    // An index outside the list, such as -1, gives undefined here, and the rating is dropped.
    const message = msgList.value[messages.indexOf(id)]
    if (!message) return
    const before = message.feedback
    message.feedback = feedback
    // A new object each time, so that watchers of this shallow ref also notice a second bad rating
    // of the same reply.
    if (feedback === FeedbackValue.BAD) feedbackMsg.value = { ...message }
    const isSaved = await conversation.setFeedbackLike({ ...message })
    // The rating shows before it is saved. If the teacher rates again while a save is running, the
    // failure of the first must not undo the newer choice.
    if (!isSaved && message.feedback === feedback) message.feedback = before
  }

  function deleteConversation(deleted: Conversation): void {
    // Deleting some other conversation leaves the running reply alone.
    if (streaming.value && sameId(deleted.id, currentConversationId.value)) stream.stop()
    void messages.whileOpening(conversation.deleteConversation(deleted, msgList))
  }

  // The history panel and the command centre read these.
  watch(currentConversationId, id => id && dispatch('assistant/setCurrConversationId', id))
  // Triggered by a change of the count. The store gets an array of its own, not the one that the
  // conversation goes on changing.
  watch(
    () => conversations.value.length,
    () => dispatch('assistant/setConversations', [...conversations.value]),
  )
  watch(
    () => capability.value.commandPromptList,
    list => dispatch('assistant/setCommandPromptList', list),
  )

  /** A message gets the service's number for its id once it has arrived there. */
  const storedCount = () => msgList.value.filter(({ id }) => Number(id)).length

  eventBus.handle('AI_ASSISTANT', {
    Regenerate: ({ id }) => messages.handleRegenerate(id),
    Feedback: feedback => void setFeedback(feedback),
    LoadPrevPage: () => void conversation.getPrevChatMessages(storedCount()),
    ChangeConversation: chosen => void messages.setCurrentConversation(chosen),
    DeleteConversation: deleteConversation,
  })

  // Where names coincide the later one wins: the stream's over the conversation's, and those
  // listed singly over both.
  return { ...conversation, ...stream, openConversation, reload, feedbackMsg, sendMsg, changeAgent }
}
