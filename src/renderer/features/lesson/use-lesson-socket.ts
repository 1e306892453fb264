import { getApiHost } from '@/renderer/common/api'
import { bridge } from '@/renderer/common/bridge'
import {
  parseIncoming,
  type IncomingMessage,
  type IncomingOp,
  type OutgoingMessage,
  type OutgoingOp,
} from '@/shared/lesson-messages'
import { maskSecrets } from '@/shared/mask-secrets'
import type { Id } from '@/shared/records/id'
import { CardType } from '@/shared/records/student'
import { useStore } from '@/store'
import { createEventHook, useEventListener } from '@vueuse/core'
import { onBeforeUnmount, onScopeDispose, watch, type Ref } from 'vue'
import type { UnsentMessage, UnsentMessages } from './unsent-messages'

/**
 * The delay before each reconnect; after the last one the list starts again. A successful connection does not
 * reset it, or a struggling service would be hit every second.
 */
const reconnectDelays = [1000, 1000, 1000, 3000, 11_000]

/**
 * A socket that only listens would not notice for minutes that its connection has died without a word, as all do when the
 * router gets a new address. So after two of these without a message it asks for one, and after the third it connects anew.
 */
const silenceCheck = 20_000

export interface SocketOptions {
  /** Messages for any other lesson are dropped. */
  lessonId: Readonly<Ref<Id>>
  /** Sends "xintiao" every minute. */
  heartbeat?: boolean
  /** A colleague presents, whom the class follows: nothing of this page may appear among their slides. */
  isTakenOver?: Readonly<Ref<boolean>>
}

interface KeptMessage extends UnsentMessage {
  /** 0 if this connection has not carried it yet. */
  sentAt: number
}

type Handler<Op extends IncomingOp = IncomingOp> = (message: IncomingMessage<Op>) => void | Promise<void>
export type MessageHandlers = { [Op in IncomingOp]?: Handler<Op> }

export function lessonSocketUrl(): string {
  const { domain } = useStore().state.serverInfo
  const host = domain ? `https://${domain}` : getApiHost()
  return `${host.replace('https', 'wss')}/wsapp/`
}

/** What the class would miss for good, so it is kept until the service has it. */
const lastingOps = new Set<OutgoingMessage['op']>([
  'newboard',
  'touchdata',
  'boardclear',
  'sendremark',
  'presentationupdated',
])

/** Those that may come twice: in the same order they leave the boards as they were, and the service confirms a remark. */
const repeatableOps = new Set<OutgoingMessage['op']>(
  [...lastingOps].filter(op => op !== 'presentationupdated'),
)

/**
 * The page's connection to its lesson. To send, dispatch `setSocketMsg`. While the socket is closed, or a colleague
 * presents, only messages of `lastingOps` are kept; all others are lost. Incoming messages are validated here, so handlers
 * can trust their types.
 */
export function useLessonSocket({ lessonId, heartbeat, isTakenOver }: SocketOptions) {
  const store = useStore()
  const listeners = new Set<MessageHandlers>()
  const opened = createEventHook<void>()
  const received = createEventHook<[IncomingMessage]>()
  /**
   * Messages of `lastingOps` that the service may lack, oldest first. Those of `repeatableOps` stay until it is heard again,
   * because the connection may have been dead when they were sent.
   */
  let kept: KeptMessage[] = []
  let onDisk: UnsentMessages | undefined
  /** The service has accepted this connection's hello. Before that it takes nothing else. */
  let isAccepted = false
  let socket: WebSocket | undefined
  let reconnectcount = 0
  let reconnectTimer: number | undefined
  let heartbeatTimer: number | undefined
  /** Checks since the service was last heard. */
  let silentChecks = 0
  /** Grows with each socket that is given up, because the line may only be too slow for the lesson's history. */
  let allowedChecks = 2

  function initws(): void {
    closews()
    connect()
  }

  function connect(): void {
    isAccepted = false
    const uncertain = kept.filter(message => message.sentAt)
    uncertain.forEach(message => (message.sentAt = 0))
    onDisk?.add(uncertain)
    try {
      socket = new WebSocket(lessonSocketUrl())
    } catch (error) {
      // A malformed or forbidden address: a retry would fail the same way.
      socket = undefined
      return reportError(error)
    }
    socket.onopen = () => {
      const beat = () => sendMsg({ op: 'xintiao', lessonid: lessonId.value })
      silentChecks = 0
      heartbeatTimer = heartbeat
        ? window.setInterval(beat, 60_000)
        : window.setInterval(checkConnection, silenceCheck)
      void opened.trigger()
    }
    socket.onmessage = ({ data }) => {
      silentChecks = 0
      processMessage(data)
    }
    socket.onclose = () => {
      window.clearInterval(heartbeatTimer)
      reconnectTimer = window.setTimeout(connect, reconnectDelays[reconnectcount])
      reconnectcount = (reconnectcount + 1) % reconnectDelays.length
    }
  }

  function checkConnection(): void {
    if (store.state.lessonStatus) return // the service says no more
    silentChecks++
    if (silentChecks > allowedChecks) {
      allowedChecks++
      initws()
    } else if (silentChecks === 2 && isAccepted) askForMessage()
  }

  /** The timeline has every stroke of the blackboards, so a problem's time is asked for if there is one. */
  function askForMessage(): void {
    const fields = { lessonid: lessonId.value, msgid: 0 }
    const problemid = store.state.student.cards.findLast(card => card.type === CardType.PROBLEM)?.problemID
    sendMsg(problemid ? { op: 'probleminfo', problemid, ...fields } : { op: 'fetchtimeline', ...fields })
  }

  /** Closes the socket without reconnecting. */
  function closews(): void {
    window.clearTimeout(reconnectTimer)
    window.clearInterval(heartbeatTimer)
    if (!socket) return
    socket.onopen = socket.onmessage = socket.onclose = null
    socket.close()
    socket = undefined
  }

  /** Otherwise the service does not get what is sent now. */
  const isConnected = () => isAccepted && socket?.readyState === WebSocket.OPEN
  const mustWait = () => !isConnected() || isTakenOver?.value

  function sendMsg(message: OutgoingMessage): void {
    const { op } = message
    const frame = JSON.stringify(message)
    if (!lastingOps.has(op)) return transmit(op, frame)
    const waiting = { id: Math.max(Date.now(), (kept.at(-1)?.id ?? 0) + 1), op, frame, sentAt: 0 }
    kept.push(waiting)
    if (mustWait()) onDisk?.add([waiting])
    else sendKept()
  }

  function transmit(op: OutgoingOp, frame: string): void {
    if (socket?.readyState !== WebSocket.OPEN) return
    socket.send(frame)
    // After an outage there can be thousands of strokes.
    if (op === 'touchdata') return
    requestIdleCallback(() => console.log('[lesson socket] sent %s', maskSecrets(frame)), { timeout: 1000 })
  }

  function sendKept(): void {
    const now = Date.now()
    for (const message of kept) {
      if (message.sentAt) continue
      transmit(message.op, message.frame)
      message.sentAt = now
    }
    // A class can be silent for a whole lesson. Without its board a stroke is lost.
    forget(({ op, sentAt }) => !repeatableOps.has(op) || (op !== 'newboard' && now - sentAt > 120_000))
  }

  /** Drops those of the sent messages that need no repeat. */
  const forget = (isDone: (message: KeptMessage) => boolean) =>
    void (kept = kept.filter(message => !message.sentAt || !isDone(message)))

  function sendWaiting(): void {
    if (mustWait()) return
    sendKept()
    onDisk?.clear()
  }

  watch(() => isTakenOver?.value, sendWaiting)

  /** Sends what has waited there since the lesson was last open, and keeps there what waits from now on. */
  async function keepOnDisk(storage: UnsentMessages): Promise<void> {
    onDisk = storage
    const left = await storage.read()
    kept.unshift(...left.map(message => ({ ...message, sentAt: 0 })))
    sendWaiting()
  }

  function processMessage(frame: string): void {
    const message = parseFrame(frame, lessonId.value)
    if (!message) return
    forget(() => true)
    // The one message that comes before that.
    if (!isAccepted && message.op !== 'detectlesson') {
      isAccepted = true
      sendWaiting()
    }
    void received.trigger(message)
    const subscribers = [...listeners].filter(handlers => Object.hasOwn(handlers, message.op))
    if (subscribers.length === 0) console.log('[lesson socket] no handler for', message.op)
    for (const handlers of subscribers) void run(handlers[message.op] as Handler, message)
  }

  /** Handles these messages until the calling component unmounts. */
  function onMessages(handlers: MessageHandlers): void {
    listeners.add(handlers)
    onScopeDispose(() => listeners.delete(handlers))
  }

  onBeforeUnmount(closews)
  // After a network change or the computer's sleep the old connection may be dead, which would take minutes to show.
  const renew = () => socket && initws()
  useEventListener(window, 'online', renew)
  onScopeDispose(bridge.on('system-resumed', renew))
  // Until then it looks open, and would take what must not be lost.
  useEventListener(window, 'offline', () => void (isAccepted = false))
  // Not a watcher: it would see only the last of two messages in one tick.
  onBeforeUnmount(
    store.subscribe(({ type, payload }) => {
      if (type !== 'setSocketMsg' || !payload) return
      const { op } = payload
      // What lasts can wait, and "probleminfo" only asks the service.
      if (!isTakenOver?.value || lastingOps.has(op) || op === 'probleminfo') sendMsg(payload)
    }),
  )

  return {
    initws,
    closews,
    isConnected,
    keepOnDisk,
    sendMsg,
    onMessages,
    onOpen: opened.on,
    onAnyMessage: received.on,
  }
}

/** A handler that fails does not affect the others. */
async function run(handle: Handler, message: IncomingMessage): Promise<void> {
  try {
    await handle(message)
  } catch (error) {
    console.error('processMessage:', message.op, error)
  }
}

export type LessonSocket = ReturnType<typeof useLessonSocket>

/** Returns undefined, after a log line, for a frame that is malformed or for another lesson. */
export function parseFrame(frame: string, lessonId: Id): IncomingMessage | undefined {
  try {
    return parseIncoming(frame, lessonId)
  } catch (error) {
    console.log('[lesson socket] dropped: %s', (error as Error).message)
    return undefined
  }
}
