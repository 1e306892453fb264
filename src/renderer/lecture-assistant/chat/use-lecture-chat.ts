/*
 * Joins the conversation, the streamed replies and the message handling into one chat for the
 * lesson. The ids come from the store when the composable is set up, and are undefined without a
 * lesson. `openConversation` repeats itself until there is a conversation id, and `changeAgent`
 * passes the choice on to storage and to the instruction window.
 */
import { storageAvailable } from '@/renderer/common/common-utils'
import { useTimers } from '@/renderer/common/use-timers'
import { useAgentConversation } from '@/renderer/features/chat/use-agent-conversation'
import { useChatMessages, type Question } from '@/renderer/features/chat/use-chat-messages'
import { useStreamChat } from '@/renderer/features/chat/use-stream-chat'
import { AgentCategory, ConversationEntityType, LECTURE_ASSISTANT_LESSON_KEY } from '@/shared/ai-constants'
import type { SendMessageRequest } from '@/shared/endpoints/ai-agents'
import type { AIAgent } from '@/shared/records/ai'
import { useStore } from '@/store'
import { ref } from 'vue'
import { sendMsgToInstruction } from '../messages'

/** The service may also refuse the teacher an agent, for the whole lesson. */
const longestPause = 600_000

/** The lesson's conversation with the chosen agent. `reportOf` says how the teacher came to ask. */
export function useLectureChat({
  title,
  reportOf,
}: {
  title: string
  reportOf: () => NonNullable<SendMessageRequest['messageInfo']['ext']>['report']
}) {
  const { state } = useStore()
  const { lessonId, agentId, classroomId, universityId } = state.lesson ?? {}
  // A copy of the array, so adding or replacing entries here leaves the store's own list alone.
  const agents = ref<AIAgent[]>([...state.agents])
  const conversation = useAgentConversation({
    title: String(lessonId ?? title),
    lessonId,
    agentId,
    classroomId,
    universityId,
    category: AgentCategory.LECTURE_ASSISTANT,
    entityType: ConversationEntityType.LECTURE_ASSISTANT,
    entityId: lessonId,
  })
  const { currentConversationId } = conversation
  const chat = useStreamChat()
  const { after } = useTimers()

  // `reportOf` is called for each request, so the report describes the moment of asking and not
  // the setup.
  const requestOf = ({ prompt, templateId = 0 }: Question): SendMessageRequest => ({
    conversationId: currentConversationId.value,
    messageInfo: { template_id: templateId, source: 0, content: prompt, ext: { report: reportOf() } },
  })

  const messages = useChatMessages(conversation, chat, {
    requestOf,
    selectFirstAgent: () => conversation.initLectureAssistant(agents),
  })
  const { sendMsg, handleRegenerate } = messages

  /** Tries again after a failure: the agent also brings the companion's name, wake word and commands. */
  async function openConversation(pause = 5000): Promise<void> {
    // The id is what counts as success. It is looked at before the call, because a conversation
    // may have been opened during the pause.
    if (!currentConversationId.value) await messages.openConversation()
    if (currentConversationId.value) return
    // The pauses double from 5 s to 10, 20, 40, 80, 160 and 320 s; the next would be 640 s and is
    // held at 600 s.
    after(pause, () => void openConversation(Math.min(2 * pause, longestPause)))
  }

  function changeAgent(agent: AIAgent): void {
    void messages.changeAgent(agent)
    // Stored under a key for this lesson, so a choice made in one lesson does not carry over to
    // another.
    if (storageAvailable(localStorage)) {
      localStorage.setItem(`${LECTURE_ASSISTANT_LESSON_KEY}${lessonId}`, String(agent.id))
    }
    // Its `changeAgent` handler sets the agent id there, which makes `usePrompts` fetch the new
    // agent's teams.
    sendMsgToInstruction({ op: 'changeAgent', data: { id: agent.id } })
  }

  return { ...conversation, ...chat, agents, openConversation, sendMsg, handleRegenerate, changeAgent }
}
