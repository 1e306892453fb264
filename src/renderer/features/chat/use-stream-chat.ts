import { API } from '@/renderer/common/api'
import { request } from '@/renderer/common/request'
import { session } from '@/renderer/common/session'
import { ulid } from '@/renderer/common/ulid'
import { i18n } from '@/renderer/ui/i18n'
import { FeedbackValue, MessageRole } from '@/shared/ai-constants'
import type { SendMessageRequest, StreamReplyChunk } from '@/shared/endpoints/ai-agents'
import type { ChatMessage } from '@/shared/records/ai'
import { sameId, type Id } from '@/shared/records/id'
import { onScopeDispose, ref, shallowRef, triggerRef } from 'vue'
import { ReplyReader } from './reply-reader'
import { TypewriterQueue } from './typewriter-queue'

/** The last text is still being typed when the service reports the end. */
const endDelay = 3000

const signedOutCodes = [401, 50000]

/** The question that a reply answers. */
interface Question {
  id: Id
  content: string
}

/** A reply on its way. */
interface Reply {
  question: Question
  id?: Id
  connection: AbortController
  reader: ReplyReader
  /** The text received so far, and how much of it was handed on. */
  text: string
  published: number
  end?: ReturnType<typeof setTimeout>
}

/** Sends questions to an agent and takes its replies, one at a time. */
export function useStreamChat() {
  const msgList = ref<ChatMessage[]>([])
  const streaming = ref(false)
  /** What the reply shows so far. */
  const streamingText = ref('')
  /** The text that the last piece added. Watchers run for each piece, also if two are equal. */
  const streamingPatchText = shallowRef('')
  const streamReplyId = ref<Id | null>(null)
  /** The text with which the last stopped reply ended, or why there was no reply. */
  const streamingError = ref('')

  const typewriter = new TypewriterQueue(piece => (streamingText.value += piece))
  let reply: Reply | undefined

  /** Asks a new question. A reply that is still on its way is stopped. */
  function send(message: SendMessageRequest): void {
    if (reply) stop()
    const { template_id, content } = message.messageInfo
    const question = { id: ulid(), content }
    const templateId = Number(template_id) || 0
    msgList.value.push({ ...question, role: MessageRole.USER, templateId, dt: Date.now() })
    start(message, question)
  }

  /** Asks for another reply to a question in the list. The caller removes the old reply. */
  function regenerate(
    message: SendMessageRequest,
    { promptId, prompt }: { index: number; promptId: Id; prompt: string },
  ): void {
    if (reply) stop()
    start(message, { id: promptId, content: prompt })
  }

  function start(message: SendMessageRequest, question: Question): void {
    streaming.value = true
    streamingError.value = ''
    const connection = new AbortController()
    const current: Reply = { question, connection, reader: new ReplyReader(), text: '', published: 0 }
    reply = current
    const read = (response: string) => void (reply === current && receive(current, response))
    request.stream(API.send_message_stream, message, { signal: connection.signal }, read).then(
      () => breakOff(current),
      error => {
        if (reply === current) console.error('[sendMessage] exception:%s', (error as Error).message)
        breakOff(current, true)
      },
    )
  }

  /** The connection is closed, though no end was announced. A reply that was cut off says so. */
  function breakOff(current: Reply, isCut = false): void {
    if (reply !== current || current.end) return
    const notice = i18n.t('AI.ServeErrorTip')
    if (isCut && current.text) current.text += `\n\n${notice}`
    publish(current)
    stop(notice)
  }

  function receive(current: Reply, response: string): void {
    const { chunks, isComplete } = current.reader.read(response)
    for (const chunk of chunks) {
      identify(current, chunk)
      typewriter.start()
      if (chunk.code) return fail(current, chunk)
      append(current, chunk)
    }
    // Text that ends in an incomplete object waits for the rest.
    if (isComplete) publish(current)
  }

  /** Question and reply take over the service's ids. */
  function identify(current: Reply, { reply_id, send_id }: StreamReplyChunk): void {
    if (!reply_id || !send_id) return
    const index = msgList.value.findIndex(({ id }) => sameId(id, current.question.id))
    if (index >= 0) msgList.value[index] = { ...msgList.value[index]!, id: send_id }
    current.question.id = send_id
    current.id = reply_id
    streamReplyId.value = reply_id
  }

  function append(current: Reply, { content, message, usage, success, msg }: StreamReplyChunk): void {
    current.text += (content ?? '') + (message ?? '')
    if (success === false) current.text += msg ?? ''
    if (usage !== undefined) current.end ??= setTimeout(() => finish(current, current.text), endDelay)
  }

  function publish(current: Reply): void {
    const patch = current.text.slice(current.published)
    current.published = current.text.length
    say(patch)
  }

  function say(patch: string): void {
    const isRepeated = patch !== '' && patch === streamingPatchText.value
    streamingPatchText.value = patch
    if (isRepeated) triggerRef(streamingPatchText)
    typewriter.add(patch)
  }

  /** Shows the service's error, or keeps the text that came before it. */
  function fail(current: Reply, { code, msg, message }: StreamReplyChunk): void {
    publish(current)
    const text = msg || message || 'error'
    say(text)
    stop(text)
    if (signedOutCodes.includes(code!)) session.goLogoutCallback?.()
  }

  /** Ends the reply on its way. Without any text yet it reads as the reason. */
  function stop(reason = 'stop'): void {
    if (!reply) return
    const { connection, text, published } = reply
    connection.abort(reason)
    const finalText = text.slice(0, published) || reason
    finish(reply, finalText)
    streamingError.value = finalText
  }

  function finish({ question, id = ulid(), end }: Reply, text: string): void {
    clearTimeout(end)
    reply = undefined
    typewriter.done()
    streaming.value = false
    if (msgList.value.some(message => sameId(message.id, question.id))) {
      msgList.value.push({
        id,
        role: MessageRole.SYSTEM,
        content: text || streamingText.value,
        dt: Date.now(),
        promptId: question.id,
        prompt: question.content,
        isGenerate: true,
        visibleRegenerate: true,
        feedback: FeedbackValue.NONE,
      })
    }
    streamingText.value = ''
    streamingPatchText.value = ''
    streamReplyId.value = null
  }

  onScopeDispose(() => {
    reply?.connection.abort()
    clearTimeout(reply?.end)
    reply = undefined
    typewriter.done()
  })

  return {
    msgList,
    streaming,
    streamingText,
    streamingPatchText,
    streamReplyId,
    streamingError,
    send,
    regenerate,
    stop,
  }
}
