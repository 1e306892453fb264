import { inject, onScopeDispose, provide, reactive, type InjectionKey } from 'vue'
import { teaches } from '@/shared/constants'
import type { IncomingMessage, IncomingOp, OutgoingMessage } from '@/shared/lesson-messages'
import { get, phone, post, socketAddress, type EnteredLesson } from './service'

/** Checks in with a code that the class was shown. */
export async function enterLesson(inviteCode: string): Promise<void> {
  // Source 1: a phone that scanned or typed the code.
  phone.lesson = await post('/api/v3/lesson/checkin', { inviteCode, source: 1, joinIfNotIn: true })
}

type Handlers = { [Op in IncomingOp]?: (message: IncomingMessage<Op>) => void }

/** Connects to the lesson, and reconnects, for as long as the calling component is mounted. */
function connect(entered: EnteredLesson) {
  const { lessonId, identityId, lessonToken } = entered
  const state = reactive({ open: false, over: false })
  const listeners = new Set<(message: IncomingMessage) => void>()
  let socket: WebSocket
  let retry = 0

  function open() {
    socket = new WebSocket(socketAddress)
    socket.onopen = () =>
      send({
        op: 'hello',
        userid: identityId,
        role: 'student',
        auth: lessonToken,
        lessonid: lessonId,
        version: 5,
      })
    socket.onmessage = ({ data }: MessageEvent<string>) => {
      const message = JSON.parse(data) as IncomingMessage
      if (message.op === 'hello') state.open = true
      if (message.op === 'lessonfinished') state.over = true
      for (const listener of listeners) listener(message)
    }
    socket.onclose = () => {
      state.open = false
      if (state.over) return
      // A socket does not tell why it closed. A request finds out whether the service or the session is gone.
      get('/api/v3/user/basic-info').catch(() => {})
      retry = window.setTimeout(open, 1500)
    }
  }

  function send(message: OutgoingMessage): void {
    if (socket.readyState === WebSocket.OPEN) socket.send(JSON.stringify(message))
  }

  /** Listens to every message while the calling component is mounted. */
  function onAnyMessage(listener: (message: IncomingMessage) => void): void {
    listeners.add(listener)
    onScopeDispose(() => listeners.delete(listener))
  }

  /** The same, by op. `hello` comes after every reconnect, with the lesson's timeline. */
  const onMessages = (handlers: Handlers) => onAnyMessage(message => handlers[message.op]?.(message as never))

  open()
  onScopeDispose(() => {
    clearTimeout(retry)
    socket.onclose = null
    socket.close()
  })

  return { entered, isTeacher: teaches(entered.role), state, send, onMessages, onAnyMessage }
}

type LessonConnection = ReturnType<typeof connect>
const key: InjectionKey<LessonConnection> = Symbol('lesson')

export function provideLesson(entered: EnteredLesson): LessonConnection {
  const connection = connect(entered)
  provide(key, connection)
  return connection
}

/** The lesson that the calling panel is shown in. */
export const useLesson = (): LessonConnection => inject(key)!
