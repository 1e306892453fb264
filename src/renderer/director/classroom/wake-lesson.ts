import { lessonSocketUrl, parseFrame } from '@/renderer/features/lesson/use-lesson-socket'
import type { StartedLesson } from '@/shared/endpoints/director-lessons'
import type { OutgoingMessage } from '@/shared/lesson-messages'

const answerTimeout = 5000
/** Time for the last message to leave. */
const closeDelay = 1000

/**
 * Announces a new lesson to its class over a socket of its own, which then closes. Resolves to whether the service
 * has answered.
 */
export function wakeLesson(
  { lessonId, lessonToken, identityId }: StartedLesson,
  title: string,
  signal: AbortSignal,
): Promise<boolean> {
  const socket = new WebSocket(lessonSocketUrl())
  const send = (message: OutgoingMessage) => socket.send(JSON.stringify(message))

  socket.onopen = () =>
    send({
      op: 'hello',
      lessonid: lessonId,
      userid: identityId,
      role: 'addin',
      auth: lessonToken,
      wakelesson: true,
      version: 5.1,
      call: -1,
    })

  return new Promise(resolve => {
    function giveUp(): void {
      socket.close()
      // On a silent line, its `close` event comes only after a minute.
      resolve(false)
    }
    const timer = window.setTimeout(giveUp, answerTimeout)
    signal.addEventListener('abort', giveUp)
    socket.onmessage = ({ data }) => {
      const message = parseFrame(data, lessonId)
      if (message?.op !== 'hello') return
      socket.onmessage = null
      window.clearTimeout(timer)
      signal.removeEventListener('abort', giveUp)
      send({ op: 'wakelesson', title, lessonid: message.lessonid ?? lessonId, clone: false })
      window.setTimeout(() => socket.close(), closeDelay)
      resolve(true)
    }
    // After an answer this changes nothing.
    socket.onclose = () => resolve(false)
  })
}
