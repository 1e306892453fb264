import { lessonSocketUrl, parseFrame } from '@/renderer/features/lesson/use-lesson-socket'
import type { StartedLesson } from '@/shared/endpoints/director-lessons'
import type { OutgoingMessage } from '@/shared/lesson-messages'

/** Time for the last message to leave. */
const closeDelay = 1000

/**
 * Announces a new lesson to its class over a socket of its own, which closes by itself afterwards and never
 * reconnects. Returns a function that gives up, if the service has not answered yet.
 */
export function wakeLesson(
  { lessonId, lessonToken, identityId }: StartedLesson,
  title: string,
  onWoken: () => void,
): () => void {
  const socket = new WebSocket(lessonSocketUrl())
  let isWoken = false

  function send(message: OutgoingMessage): void {
    if (socket.readyState === WebSocket.OPEN) socket.send(JSON.stringify(message))
  }

  function close(): void {
    socket.onopen = socket.onmessage = socket.onclose = null
    socket.close()
  }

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
  socket.onmessage = ({ data }) => {
    const message = parseFrame(data, lessonId)
    if (message?.op !== 'hello' || isWoken) return
    isWoken = true
    send({ op: 'wakelesson', title, lessonid: message.lessonid ?? lessonId, clone: false })
    window.setTimeout(close, closeDelay)
    onWoken()
  }
  socket.onclose = ({ code }) => isWoken || console.error('[director start] socket closed:', code)

  return () => void (isWoken || close())
}
