// @vitest-environment jsdom
import { request } from '@/renderer/common/request'
import { session } from '@/renderer/common/session'
import type { SendMessageRequest, StreamReplyChunk } from '@/shared/endpoints/ai-agents'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, watch, type EffectScope } from 'vue'
import { useStreamChat } from './use-stream-chat'

const message = (content: string): SendMessageRequest => ({
  conversationId: 1,
  messageInfo: { template_id: 0, source: 0, content },
})

let scope: EffectScope
let chat: ReturnType<typeof useStreamChat>
/** What the service's side does with the newest request. */
let service: { received: string; signal: AbortSignal; end: () => void; fail: (error: Error) => void }
/**
 * Passes text to the newest request; each `stream` call replaces it together with `service`.
 */
let onText: (text: string) => void

beforeEach(() => {
  // Has to come before the chat starts any timer, so that the tests control the 3 s delay and the
  // typing.
  vi.useFakeTimers()
  vi.spyOn(request, 'stream').mockImplementation((_url, _data, config, read) => {
    onText = read!
    return new Promise((resolve, reject) => {
      const signal = config!.signal as AbortSignal
      // An abort rejects the request, as a cancelled one would. By then `stop` has cleared the
      // current reply, so the late rejection changes nothing.
      signal.addEventListener('abort', () => reject(new Error('canceled')))
      service = { received: '', signal, end: () => resolve({ data: undefined }), fail: reject }
    })
  })
  scope = effectScope()
  chat = scope.run(useStreamChat)!
})
afterEach(() => {
  scope.stop()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * The reader gets the whole response so far each time, not just the new part. Objects go on lines
 * of their own, while strings are added as they are, so a test can cut an object in two.
 */
function push(...chunks: (StreamReplyChunk | string)[]): void {
  for (const chunk of chunks) {
    if (typeof chunk !== 'string' && service.received) service.received += '\n'
    service.received += typeof chunk === 'string' ? chunk : JSON.stringify(chunk)
  }
  onText(service.received)
}

const last = () => chat.msgList.value.at(-1)!

it('types a reply and turns it into a message 3 s after its end', async () => {
  chat.send(message('问'))
  expect(chat.streaming.value).toBe(true)
  push({ send_id: 11, reply_id: 12 }, { content: '你好' })
  // The question was listed under a local id until the first chunk brought 11.
  expect(chat.msgList.value).toMatchObject([{ id: 11, role: 'user', content: '问' }])
  expect(chat.streamReplyId.value).toBe(12)
  // The response now ends inside an object, so nothing is published and the patch is still the
  // previous one.
  push('\n{"content":"，世')
  expect(chat.streamingPatchText.value).toBe('你好')
  push('界😀"}')
  expect(chat.streamingPatchText.value).toBe('，世界😀')

  // Forty steps of 50 ms make 2 s of typing. Each state must be a beginning of the full text, and
  // `\p{Cs}` finds a lone surrogate, which would mean that the emoji was typed in halves.
  const shown = new Set<string>()
  for (let step = 0; step < 40; step++) {
    await vi.advanceTimersByTimeAsync(50)
    shown.add(chat.streamingText.value)
  }
  expect([...shown].every(text => '你好，世界😀'.startsWith(text) && !/\p{Cs}/u.test(text))).toBe(true)
  expect(chat.streamingText.value).toBe('你好，世界😀')

  // The mere presence of `usage` starts the 3 s timer. With that running, the closed connection
  // doesn't end the reply early: it is still streaming after 2900 ms and done after 3100 ms.
  push({ usage: {} })
  service.end()
  await vi.advanceTimersByTimeAsync(2900)
  expect(chat.streaming.value).toBe(true)
  await vi.advanceTimersByTimeAsync(200)
  expect(chat.streaming.value).toBe(false)
  const expected = {
    id: 12,
    role: 'system',
    content: '你好，世界😀',
    promptId: 11,
    prompt: '问',
    feedback: 0,
  }
  expect(last()).toMatchObject(expected)
  expect(chat.streamingText.value).toBe('')
})

// Setting a `shallowRef` to an equal value wakes no watcher, so this covers the explicit trigger
// in `say`.
it('reports every piece, also equal ones', async () => {
  const pieces: string[] = []
  scope.run(() => watch(chat.streamingPatchText, piece => pieces.push(piece)))
  chat.send(message('问'))
  for (let n = 0; n < 3; n++) {
    push({ content: '哈' })
    // Lets the watcher run between the pieces; otherwise Vue would batch them into one call.
    await vi.advanceTimersByTimeAsync(0)
  }
  expect(pieces).toEqual(['哈', '哈', '哈'])
})

// Published text wins over the reason for the end, so '服务繁忙' is missing after '前文'. Only a failed
// request adds the notice to text that had arrived. In the last case the unfinished object held
// back '前文', which is published when the connection closes.
it.for<[name: string, act: () => void, text: string]>([
  ['a stop before any text', () => chat.stop(), 'stop'],
  ['an error without a text', () => push({ code: 500 }), 'error'],
  ['an error at once', () => push({ code: 500, msg: '服务繁忙' }), '服务繁忙'],
  [
    'an error after text',
    () => push({ content: '前文' }, { code: 500, msg: '服务繁忙', success: false }),
    '前文',
  ],
  ['a request that fails', () => service.fail(new Error('Network Error')), '服务异常，请稍后重试'],
  [
    'a lost connection',
    () => (push({ content: '前文' }), service.fail(new Error('Network Error'))),
    '前文\n\n服务异常，请稍后重试',
  ],
  ['an end without usage', () => (push({ content: '前文' }, '\n{"con'), service.end()), '前文'],
])('%s ends the reply', async ([, act, text]) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  chat.send(message('问'))
  act()
  // No time has to pass, but the request's promise handlers must run.
  await vi.advanceTimersByTimeAsync(0)
  expect(service.signal.aborted).toBe(true)
  expect(chat.streaming.value).toBe(false)
  expect(chat.streamingError.value).toBe(text)
  expect(last()).toMatchObject({ role: 'system', content: text })
  // Well past the 3 s delay, no timer may add a second reply to the question and its answer.
  await vi.advanceTimersByTimeAsync(5000)
  expect(chat.msgList.value).toHaveLength(2)
})

it('asks to sign in again when the sign-in has expired', () => {
  // `session` is shared by the whole module graph, so the callback is taken out again at the end.
  session.goLogoutCallback = vi.fn()
  chat.send(message('问'))
  push({ code: 401, msg: '登录失效' })
  expect(session.goLogoutCallback).toHaveBeenCalledOnce()
  session.goLogoutCallback = undefined
})

it('a new question stops the reply to the last one', async () => {
  chat.send(message('一'))
  // The next `send` replaces `service`, so the first request's signal has to be kept here.
  const first = service
  push({ content: '答一' })
  chat.send(message('二'))
  expect(first.signal.aborted).toBe(true)
  push({ content: '答二' }, { usage: {} })
  // The text that the first reply had published stays as its message, ahead of the new question.
  await vi.advanceTimersByTimeAsync(3000)
  expect(chat.msgList.value.map(({ content }) => content)).toEqual(['一', '答一', '二', '答二'])
})
