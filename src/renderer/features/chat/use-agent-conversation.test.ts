// @vitest-environment jsdom
import { request } from '@/renderer/common/request'
import { AgentCategory, AI_COURSE_KEY, LECTURE_ASSISTANT_LESSON_KEY } from '@/shared/ai-constants'
import type { AIAgent, ChatMessage, Conversation, TalkRecord } from '@/shared/records/ai'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ref } from 'vue'
import { useAgentConversation } from './use-agent-conversation'

const agents: AIAgent[] = [
  { id: 1, name: '备课助手' },
  { id: 2, name: '大学物理助教' },
]

/** The service's side: each agent's conversations, and a history of the same length for all. */
let stored: Record<string, Conversation[]>
let talks = 0
let created: string[]

// The chosen agent is kept in `localStorage`, so without clearing it one test would decide the
// selection in the next.
beforeEach(() => {
  vi.useFakeTimers()
  localStorage.clear()
  stored = { 1: [], 2: [] }
  talks = 0
  created = []
  vi.spyOn(request, 'get').mockImplementation(async (url, params = {}) => reply(answerGet(url, params)))
  vi.spyOn(request, 'post').mockImplementation(async (_url, data) => {
    const { name } = data as { name: string }
    // Pushed before the id is made, so the first conversation that a test creates has the id 91.
    created.push(name)
    return reply({ id: 90 + created.length, name })
  })
  // Deleting leaves `stored` as it is: what the tests see disappear was removed by the composable
  // itself.
  vi.spyOn(request, 'delete').mockImplementation(async () => reply(null))
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

// eslint-disable-next-line @typescript-eslint/no-explicit-any
const reply = (data: unknown): any => ({ success: true, data })

function answerGet(url: string, params: object): unknown {
  const { capability_id, page = 1 } = params as { capability_id?: string; page?: number }
  const [, agentId] = /agent\/(\d+)\/capability/.exec(url) ?? []
  // The capability has its agent's id, so `stored` can be looked up by `capability_id` below.
  if (agentId) return [{ id: Number(agentId), category: 2, cards_prompt_list: [], extra_info: null }]
  if (url.includes('category_permission')) {
    return {
      results: agents.map(({ id, name }) => ({ agent_id: id, agent_name: name, has_permission: true })),
    }
  }
  // Requests for talk records carry no `capability_id` and fall through to the paging.
  if (capability_id) return { results: stored[capability_id] }
  const count = Math.max(0, Math.min(20, talks - (page - 1) * 20))
  // An id tells its page: the second one starts at 200. Odd entries have `user_id` 0, which
  // `messageOf` turns into replies of the system.
  const results: TalkRecord[] = Array.from({ length: count }, (_, index) => ({
    id: page * 100 + index,
    user_id: index % 2 === 0 ? 7 : 0,
    content: 'x',
  }))
  return { results, total_count: talks }
}

it('selects the agent of the last time, or else the first, and opens the conversation by its name', async () => {
  stored[2] = [
    { id: 21, name: '其他.pptx' },
    { id: 22, name: '力学.pptx' },
  ]
  talks = 2
  localStorage.setItem(AI_COURSE_KEY, JSON.stringify(agents[1]))
  const chat = useAgentConversation({ title: '力学.pptx' })
  await chat.initAssistant(agents)
  // Identity holds because `currAgent` is a shallow ref, which does not wrap the agent in a proxy.
  expect(chat.currAgent.value).toBe(agents[1])
  expect(chat.currentConversationId.value).toBe(22)
  expect(chat.chatHistory.value.records).toMatchObject([
    { id: 100, role: 'user', isGenerate: false },
    { id: 101, role: 'system', isGenerate: true, promptId: 0 },
  ])

  const other = useAgentConversation({ title: '电学.pptx' })
  // The stored choice is still agent 2, which this list lacks, so the first agent is taken. It has
  // no conversations, so one is created under the window's title.
  await other.initAssistant([agents[0]!])
  await vi.runAllTimersAsync()
  expect(other.currAgent.value).toBe(agents[0])
  expect(created).toEqual(['电学.pptx'])
  expect(other.currentConversationId.value).toBe(91)
})

it('keeps an earlier choice out of the lists when the teacher changes the agent, also quickly', async () => {
  stored[1] = [{ id: 11, name: '力学.pptx' }]
  stored[2] = [{ id: 22, name: '力学.pptx' }]
  const chat = useAgentConversation({ title: '力学.pptx' })
  // Fills the lists once, so that the next selections have something to clear.
  await chat.selectAgent(agents[1]!)
  // Both selections start before either has an answer. The second replaces the `selection` token,
  // so the first one stops after its next await.
  await Promise.all(agents.map(chat.selectAgent))
  expect(chat.conversations.value.map(({ id }) => id)).toEqual([22])
  expect(chat.currentConversationId.value).toBe(22)
})

it('reads earlier pages while there are any, with a pause between two', async () => {
  stored[1] = [{ id: 11, name: 'a' }]
  talks = 40
  const chat = useAgentConversation({ title: 'a' })
  await chat.initAssistant(agents)
  void chat.getPrevChatMessages()
  // Returns at once, because the first call has set `isLoadingPage` before its request.
  void chat.getPrevChatMessages()
  // Covers the pause after a page, which has to pass before another one can be read.
  await vi.advanceTimersByTimeAsync(1000)
  expect(chat.chatHistory.value.page).toBe(2)
  // The earlier page goes in front, which keeps the oldest messages first.
  expect(chat.chatHistory.value.messages.map(({ id }) => id)).toEqual([
    ...Array.from({ length: 20 }, (_, index) => 200 + index),
    ...Array.from({ length: 20 }, (_, index) => 100 + index),
  ])
  // Two pages of 20 cover all 40 talks, so nothing is requested.
  await chat.getPrevChatMessages()
  expect(chat.chatHistory.value.page).toBe(2)
})

it('deletes conversations, and begins a new one after the last', async () => {
  stored[1] = [
    { id: 11, name: 'a' },
    { id: 12, name: 'b' },
  ]
  const chat = useAgentConversation({ title: 'a' })
  await chat.initAssistant(agents)
  const messages = ref<ChatMessage[]>([{ id: 1, role: 'user', content: 'x' }])
  // Conversation 11 is the current one, so deleting 12 must leave the shown messages alone.
  await chat.deleteConversation({ id: 12, name: 'b' }, messages)
  expect(messages.value).toHaveLength(1)
  // Now the current one goes and none is left to switch to, so the messages are emptied and a new
  // conversation is created.
  await chat.deleteConversation({ id: 11, name: 'a' }, messages)
  await vi.runAllTimersAsync()
  expect(messages.value).toEqual([])
  expect(created).toEqual(['a'])
  expect(chat.conversations.value.map(({ id }) => id)).toEqual([91])
})

it('puts the lesson’s agent first, and leaves the assistant’s choice alone', async () => {
  // The lesson's own choice wins over the `agentId` 1 that is passed below.
  localStorage.setItem(`${LECTURE_ASSISTANT_LESSON_KEY}L1`, '2')
  const list = ref<AIAgent[]>([])
  const category = AgentCategory.LECTURE_ASSISTANT
  const chat = useAgentConversation({ lessonId: 'L1', title: 'L1', agentId: 1, category })
  await chat.initLectureAssistant(list)
  // The service lists agent 1 first; the preferred agent is moved to the front and the other stays
  // behind it.
  expect(list.value.map(({ id }) => id)).toEqual([2, 1])
  expect(chat.currAgent.value?.id).toBe(2)
  // `selectAgent` stores the agent under this key only for the preparation assistant, so a
  // lesson's companion cannot change that choice.
  expect(localStorage.getItem(AI_COURSE_KEY)).toBeNull()
})
