import { API, fillAddress } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { sleep, storageAvailable } from '@/renderer/common/common-utils'
import {
  AgentCategory,
  AI_COURSE_KEY,
  ConversationEntityType,
  FeedbackValue,
  LECTURE_ASSISTANT_LESSON_KEY,
  MessageRole,
} from '@/shared/ai-constants'
import { useFailureToast } from '@/renderer/ui/use-failure-toast'
import type {
  AgentCapability,
  AgentConfig,
  AIAgent,
  ChatMessage,
  CommandPromptTeam,
  Conversation,
  TalkRecord,
} from '@/shared/records/ai'
import { sameId, type Id } from '@/shared/records/id'
import { ref, shallowRef, type Ref } from 'vue'
import { fetchLectureAgents } from './lecture-agents'

const pageSize = 20
/** After loading an earlier page, the next one waits until the list has settled. */
const pagePause = 1000

interface Options {
  /** The name of the window's conversation. */
  title?: string
  /** The preferred agent. */
  agentId?: Id
  category?: AgentCategory
  entityType?: ConversationEntityType
  entityId?: Id
  lessonId?: Id
  classroomId?: Id
  universityId?: Id
}

interface Capability {
  /** 0 until known. */
  id: number
  category: AgentCategory
  commandPromptList: CommandPromptTeam[]
  config: AgentConfig | null
}

interface ChatHistory {
  page: number
  pageSize: number
  totalCount: number
  /** The page that was read last. */
  records: ChatMessage[]
  /** All pages, the oldest first. */
  messages: ChatMessage[]
}

const emptyHistory = (): ChatHistory => ({ page: 1, pageSize, totalCount: 0, records: [], messages: [] })

/** The agent, its conversation about the window's subject, and the history. Failed calls change nothing. */
export function useAgentConversation({
  title = '智能备课助手',
  agentId = 0,
  category = AgentCategory.PREPARATION_ASSISTANT,
  entityType = ConversationEntityType.PREPARATION_ASSISTANT,
  entityId = 0,
  lessonId,
  classroomId,
  universityId,
}: Options = {}) {
  const currAgent = shallowRef<AIAgent | null>(null)
  const capability = ref<Capability>({ id: 0, category, commandPromptList: [], config: null })
  const conversations = ref<Conversation[]>([])
  const currentConversationId = ref<Id | null>(null)
  /** Of the newest page, without which the conversation would look like a new one. */
  const historyState = ref<'loading' | 'failed'>()
  const showFailure = useFailureToast()
  const chatHistory = ref(emptyHistory())

  const owner = { entity_type: entityType, entity_id: entityId }
  /** The newest selection of an agent and the newest request for history. Answers to older ones are dropped. */
  let selection = {}
  let reading = {}
  let isLoadingPage = false

  async function initAssistant(agents: AIAgent[]): Promise<void> {
    const stored = storedAgentId()
    const agent = agents.find(({ id }) => sameId(id, stored)) ?? agents[0]
    if (agent) await selectAgent(agent)
  }

  async function selectAgent(agent: AIAgent): Promise<void> {
    const current = (selection = {})
    reading = {}
    currAgent.value = agent
    conversations.value = []
    currentConversationId.value = null
    chatHistory.value = emptyHistory()
    // The lecture companion's choice belongs to its lesson.
    if (category === AgentCategory.PREPARATION_ASSISTANT) keepAgent(agent)
    historyState.value = 'loading'
    const found = await findCapability(agent)
    if (selection !== current) return
    if (!found) return void (historyState.value = 'failed')
    capability.value = {
      id: found.id,
      category,
      commandPromptList: found.cards_prompt_list ?? [],
      config: found.extra_info ?? null,
    }
    const reply = await callService('GET', API.get_agent_capability_conversation, {
      capability_id: found.id,
      ...owner,
    })
    if (selection !== current) return
    historyState.value = reply.ok ? undefined : 'failed'
    // A new conversation would hide the one that is there.
    if (!reply.ok) return console.error('getConversations:', reply.message)
    conversations.value = reply.data.results

    const conversation = conversations.value.find(({ name }) => name === String(title))
    return conversation ? selectConversation(conversation.id) : createConversation()
  }

  /** It is the current one once its history is there, or a question asked meanwhile would come with that again. */
  async function selectConversation(id: Id): Promise<void> {
    currentConversationId.value = null
    const history = fetchChatHistoryMsg(id)
    const current = reading
    await history
    if (reading === current) currentConversationId.value = id
  }

  async function findCapability({ id }: AIAgent): Promise<AgentCapability | undefined> {
    const reply = await callService('GET', fillAddress(API.get_ai_agent_capability, { id }))
    if (!reply.ok) console.error('getCapability:', reply.message)
    return reply.data?.find(entry => entry.category === category)
  }

  async function createConversation(): Promise<void> {
    const current = selection
    const history = reading
    const reply = await callService('POST', API.create_agent_capability_conversation, {
      capability_id: capability.value.id,
      name: String(title),
      ...owner,
    })
    if (!reply.ok) return console.error('createConversation:', reply.message)
    if (selection !== current) return
    const index = conversations.value.findIndex(({ id }) => sameId(id, reply.data.id))
    if (index < 0) conversations.value.unshift(reply.data)
    else conversations.value[index] = reply.data
    // The teacher may have chosen another one meanwhile.
    if (reading === history) currentConversationId.value = reply.data.id
  }

  /** Pages are counted from 1, the newest. */
  async function fetchChatHistoryMsg(conversationId: Id, page = 1): Promise<void> {
    const current = (reading = {})
    if (page === 1) historyState.value = 'loading'
    const address = fillAddress(API.get_conversation_talk_records, { pk: conversationId })
    const reply = await callService('GET', address, { page, page_size: pageSize })
    if (reading !== current) return
    if (page === 1) historyState.value = reply.ok ? undefined : 'failed'
    if (!reply.ok) return console.error('getTalkRecords:', reply.message)
    const records = reply.data.results.map(messageOf)
    const later = page === 1 ? [] : chatHistory.value.messages
    const totalCount = reply.data.total_count
    chatHistory.value = { page, pageSize, totalCount, records, messages: [...records, ...later] }
  }

  /** `shown`: so many messages are listed. Those that were said here have moved the older ones to later pages. */
  async function getPrevChatMessages(shown = 0): Promise<void> {
    const { page, totalCount } = chatHistory.value
    const conversationId = currentConversationId.value
    if (page * pageSize >= totalCount || isLoadingPage || !conversationId) return
    isLoadingPage = true
    await fetchChatHistoryMsg(conversationId, Math.max(page, Math.floor(shown / pageSize)) + 1)
    await sleep(pagePause)
    isLoadingPage = false
  }

  /** Also empties the page's list of messages if the conversation was the current one. */
  async function deleteConversation({ id }: Conversation, msgList: Ref<ChatMessage[]>): Promise<void> {
    if (!conversations.value.some(conversation => sameId(conversation.id, id))) return
    const address = fillAddress(API.delete_agent_capability_conversation, { pk: id })
    const reply = await callService('DELETE', address)
    if (!reply.ok) return showFailure(reply)

    conversations.value = conversations.value.filter(conversation => !sameId(conversation.id, id))
    if (!sameId(currentConversationId.value, id)) return
    const next = conversations.value[0]
    currentConversationId.value = null
    chatHistory.value = emptyHistory()
    msgList.value = []
    await (next ? selectConversation(next.id) : createConversation())
  }

  /** Sends the message's rating. Resolves to whether the service has it. */
  async function setFeedbackLike({ id, feedback = FeedbackValue.NONE }: ChatMessage): Promise<boolean> {
    if (!currAgent.value) return false
    const address = fillAddress(API.set_message_feedback, { agent_id: currAgent.value.id })
    const reply = await callService('POST', address, { answer_record_id: id, is_like: feedback })
    if (!reply.ok) showFailure(reply)
    return reply.ok
  }

  const getAgentConfig = (): AgentConfig => ({ ...capability.value.config })

  /** Loads the lecture companion's agents into the page's list, the preferred one first, and selects that. */
  async function initLectureAssistant(agents: Ref<AIAgent[]>): Promise<void> {
    const preferred = lessonAgentId() || agentId
    const isPreferred = ({ id }: AIAgent) => Number(id) === Number(preferred)
    const { data: permitted = [] } = await fetchLectureAgents(classroomId, universityId)
    const agent = (permitted.length > 0 ? permitted : agents.value).find(isPreferred)
    if (permitted.length > 0)
      agents.value = agent ? [agent, ...permitted.filter(one => one !== agent)] : permitted
    else if (agent) agents.value = [agent]
    else return
    const first = agents.value[0]!
    // Another window may have had it opened meanwhile.
    const isOpen = currentConversationId.value !== null && sameId(currAgent.value?.id, first.id)
    if (!isOpen) await selectAgent(first)
  }

  /** Takes over agents that another window has loaded. */
  async function setMyAgents(agents: Ref<AIAgent[]>, mine: AIAgent[]): Promise<void> {
    if (mine.length === 0) return
    agents.value = mine
    const agent = mine.find(({ id }) => sameId(id, lessonAgentId()))
    if (agent && !currAgent.value) await selectAgent(agent)
  }

  /** The agent that the teacher chose for the lesson. */
  const lessonAgentId = () => localStorage.getItem(`${LECTURE_ASSISTANT_LESSON_KEY}${lessonId}`)

  return {
    currAgent,
    capability,
    conversations,
    currentConversationId,
    chatHistory,
    historyState,
    initAssistant,
    selectAgent,
    selectConversation,
    fetchChatHistoryMsg,
    getPrevChatMessages,
    deleteConversation,
    setFeedbackLike,
    getAgentConfig,
    initLectureAssistant,
    setMyAgents,
  }
}

function messageOf({ id, ask_id = 0, user_id, content, provider, ds, is_like }: TalkRecord): ChatMessage {
  const role = user_id === 0 ? MessageRole.SYSTEM : MessageRole.USER
  const isGenerate = role === MessageRole.SYSTEM
  return { id, role, content, provider, ds, promptId: ask_id, isGenerate, feedback: is_like }
}

function storedAgentId(): Id | undefined {
  try {
    return (JSON.parse(localStorage.getItem(AI_COURSE_KEY) ?? 'null') as AIAgent | null)?.id
  } catch {
    return undefined // another client's value
  }
}

function keepAgent(agent: AIAgent): void {
  if (storageAvailable(localStorage)) localStorage.setItem(AI_COURSE_KEY, JSON.stringify(agent))
}
