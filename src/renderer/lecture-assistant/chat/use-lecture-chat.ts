import { storageAvailable } from '@/renderer/common/common-utils'
import { useAgentConversation } from '@/renderer/features/chat/use-agent-conversation'
import { useChatMessages, type Question } from '@/renderer/features/chat/use-chat-messages'
import { useStreamChat } from '@/renderer/features/chat/use-stream-chat'
import { AgentCategory, ConversationEntityType, LECTURE_ASSISTANT_LESSON_KEY } from '@/shared/ai-constants'
import type { SendMessageRequest } from '@/shared/endpoints/ai-agents'
import type { AIAgent } from '@/shared/records/ai'
import { useStore } from '@/store'
import { ref } from 'vue'
import { sendMsgToInstruction } from '../messages'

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

  const requestOf = ({ prompt, templateId = 0 }: Question): SendMessageRequest => ({
    conversationId: currentConversationId.value,
    messageInfo: { template_id: templateId, source: 0, content: prompt, ext: { report: reportOf() } },
  })

  const messages = useChatMessages(conversation, chat, {
    requestOf,
    selectFirstAgent: () => conversation.initLectureAssistant(agents),
  })
  const { openConversation, sendMsg, handleRegenerate } = messages

  function changeAgent(agent: AIAgent): void {
    void messages.changeAgent(agent)
    if (storageAvailable(localStorage)) {
      localStorage.setItem(`${LECTURE_ASSISTANT_LESSON_KEY}${lessonId}`, String(agent.id))
    }
    sendMsgToInstruction({ op: 'changeAgent', data: { id: agent.id } })
  }

  return { ...conversation, ...chat, agents, openConversation, sendMsg, handleRegenerate, changeAgent }
}
