// @vitest-environment jsdom
import { request } from '@/renderer/common/request'
import { MessageRole } from '@/shared/ai-constants'
import { afterEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import { useAgentConversation } from './use-agent-conversation'
import { useChatMessages } from './use-chat-messages'
import { useStreamChat } from './use-stream-chat'

/**
 * `vi.mock` factories are hoisted above the imports, so the list they fill has to be hoisted as
 * well. It is not emptied between tests: the second test takes the notice's text from the entry
 * that the first one left.
 */
const { toasts } = vi.hoisted(() => ({ toasts: [] as string[] }))
vi.mock('@/renderer/ui/use-toast', () => ({
  useToast:
    () =>
    ({ message }: { message: string }) =>
      toasts.push(message),
}))

afterEach(() => vi.restoreAllMocks())

/**
 * The composables register watchers and disposal callbacks, which need an effect scope outside a
 * component. `close` stops it.
 */
function openChat() {
  const scope = effectScope()
  const parts = scope.run(() => {
    const conversation = useAgentConversation({ title: 'a' })
    const chat = useStreamChat()
    const messages = useChatMessages(conversation, chat, {
      // Reads the conversation id when a question is asked, so a question from before the opening
      // carries none and `sendMsg` holds it.
      requestOf: ({ prompt: content }) => ({
        conversationId: conversation.currentConversationId.value,
        messageInfo: { template_id: 0, source: 0, content },
      }),
      selectFirstAgent: () => conversation.initAssistant([{ id: 1, name: '备课助手' }]),
    })
    return { ...messages, chat, conversation }
  })!
  return { ...parts, close: () => scope.stop() }
}

it('opens the conversation with the next question if that failed before', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  let isAway = true
  vi.spyOn(request, 'get').mockImplementation(async url => {
    if (isAway) throw new Error('Network Error')
    const data = url.endsWith('/capability/') ? [{ id: 5, category: 2 }] : { results: [], total_count: 0 }
    return { success: true, data } as never
  })
  vi.spyOn(request, 'post').mockResolvedValue({ success: true, data: { id: 9, name: 'a' } })
  // A reply that doesn't settle adds no message, so the list holds questions only.
  const stream = vi.spyOn(request, 'stream').mockReturnValue(new Promise(() => {}))

  const { openConversation, sendMsg, chat, close } = openChat()
  await openConversation()
  // Nothing was held when the first opening failed, so that gave no toast. This question starts a
  // second attempt through `reload`, whose failure gives the only one.
  sendMsg({ prompt: '一' })
  await vi.waitFor(() => expect(toasts).toHaveLength(1))
  // The lesson page shows it to a teacher who has asked by voice.
  expect(chat.streamingError.value).toBe(toasts[0])
  expect(stream).not.toHaveBeenCalled()

  isAway = false
  // `reload` goes through `changeAgent`, which empties the list before the new question is pushed.
  // That is why '一' has gone.
  sendMsg({ prompt: '二' })
  const questions = () => chat.msgList.value.map(({ content }) => content)
  expect(questions()).toEqual(['二'])
  await vi.waitFor(() => expect(stream).toHaveBeenCalledOnce())
  // The watcher removes the held copy before `send` adds the question again, so it isn't doubled.
  // The request was built without an id and gets 9, the one from the `post` reply.
  expect(questions()).toEqual(['二'])
  expect(stream.mock.calls[0]![1]).toMatchObject({ conversationId: 9, messageInfo: { content: '二' } })
  close()
})

it('answers each question that was asked while a conversation opened, after its history', async () => {
  Element.prototype.scrollIntoView = () => {}
  vi.spyOn(request, 'get').mockResolvedValue({
    success: true,
    data: { results: [{ id: 3, user_id: 1, content: '旧' }] },
  })
  // A stream that ends without text turns the notice into the reply. The end also sets `streaming`
  // to false, which lets the watcher send the next held question.
  const stream = vi.spyOn(request, 'stream').mockResolvedValue(undefined as never)
  const { sendMsg, setCurrentConversation, chat, close } = openChat()
  void setCurrentConversation({ id: 8, name: 'b' } as never)
  sendMsg({ prompt: '一' })
  sendMsg({ prompt: '二' })
  // One old message, two questions and two notices.
  await vi.waitFor(() => expect(chat.msgList.value).toHaveLength(5))
  const failure = toasts[0]
  expect(chat.msgList.value.map(({ content }) => content)).toEqual(['旧', '一', failure, '二', failure])
  expect(stream.mock.calls.map(([, message]) => message)).toMatchObject([
    { conversationId: 8, messageInfo: { content: '一' } },
    { conversationId: 8, messageInfo: { content: '二' } },
  ])
  close()
})

it('shows each message once when older ones are loaded after new questions', async () => {
  Element.prototype.scrollIntoView = () => {}
  const { chat, conversation, close } = openChat()
  // The watcher compares `records` by identity, so each page needs a new array, and a tick to
  // arrive.
  const show = async (...ids: number[]) => {
    const records = ids.map(id => ({ id, role: MessageRole.USER, content: String(id), dt: id }))
    conversation.chatHistory.value = { ...conversation.chatHistory.value, records }
    await nextTick()
  }
  await show(3, 4)
  chat.msgList.value.push({ id: 5, role: MessageRole.USER, content: '5', dt: 5 })
  // Message 3 is in view already and is filtered out; only 2 goes in front of 3, 4 and 5.
  await show(2, 3)
  expect(chat.msgList.value.map(({ id }) => id)).toEqual([2, 3, 4, 5])
  close()
})
