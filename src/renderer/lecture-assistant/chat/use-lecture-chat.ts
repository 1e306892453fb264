import { storageAvailable } from '@/renderer/common/common-utils'
import { useAgentConversation } from '@/renderer/features/chat/use-agent-conversation'
import { useStreamChat } from '@/renderer/features/chat/use-stream-chat'
import { AgentCategory, ConversationEntityType, LECTURE_ASSISTANT_LESSON_KEY } from '@/shared/ai-constants'
import type { SendMessageRequest } from '@/shared/endpoints/ai-agents'
import type { AIAgent, ChatMessage } from '@/shared/records/ai'
import { sameId, type Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { nextTick, ref, watch } from 'vue'
import { sendMsgToInstruction } from '../messages'

interface Question {
  prompt: string
  templateId?: Id
}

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
  const { conversations, currentConversationId, chatHistory, selectAgent } = conversation
  const chat = useStreamChat()
  const { msgList, streaming } = chat

  const requestOf = ({ prompt, templateId = 0 }: Question): SendMessageRequest => ({
    conversationId: currentConversationId.value,
    messageInfo: { template_id: templateId, source: 0, content: prompt, ext: { report: reportOf() } },
  })

  /** A question from before the conversation was found. */
  let waiting: SendMessageRequest | undefined

  function sendMsg(question: Question): void {
    if (!question.prompt) return
    const request = requestOf(question)
    if (request.conversationId) chat.send(request)
    else waiting = request
  }

  watch(currentConversationId, conversationId => {
    if (!conversationId || !waiting) return
    chat.send({ ...waiting, conversationId })
    waiting = undefined
  })

  function handleRegenerate(id: Id): void {
    if (streaming.value) return
    const index = msgList.value.findIndex(message => sameId(message.id, id))
    const question = msgList.value.find(message => sameId(message.id, msgList.value[index]?.promptId))
    if (index < 1 || !question?.content) return
    const { id: promptId, content: prompt, templateId } = question
    chat.regenerate(requestOf({ prompt, templateId }), { index, promptId, prompt })
    msgList.value.splice(index, 1)
  }

  function changeAgent(agent: AIAgent): void {
    if (streaming.value) chat.stop()
    void selectAgent(agent)
    conversations.value = []
    currentConversationId.value = null
    msgList.value = []
    if (storageAvailable(localStorage)) {
      localStorage.setItem(`${LECTURE_ASSISTANT_LESSON_KEY}${lessonId}`, String(agent.id))
    }
    sendMsgToInstruction({ op: 'changeAgent', data: { id: agent.id } })
  }

  /** Puts a page of the history before the messages, and keeps in view what was there. */
  async function appendMessages(records: ChatMessage[]): Promise<void> {
    const isFirstPage = msgList.value.length === 0
    const page = records.map((record, index) =>
      isFirstPage && index === records.length - 1 ? { ...record, visibleRegenerate: true } : record,
    )
    const anchor = isFirstPage ? page.at(-1) : msgList.value[0]
    msgList.value = [...page, ...msgList.value]
    await nextTick()
    document.getElementById(String(anchor?.id))?.scrollIntoView()
  }
  watch(
    () => chatHistory.value.records,
    records => records.length > 0 && void appendMessages(records),
  )

  return { ...conversation, ...chat, agents, sendMsg, handleRegenerate, changeAgent }
}
