import type { IncomingMessage, IncomingOp, OutgoingMessage } from '@/shared/lesson-messages'
import { maskSecrets } from '@/shared/mask-secrets'
import { useStore } from '@/store'
import { onBeforeUnmount, onScopeDispose } from 'vue'
import { getApiHost } from '../api'
import { useEventListener } from '../use-event-listener'

/**
 * How long each lost connection waits for the next attempt; after the last one it begins anew. A connection
 * that lasted doesn't begin it anew, or a service in trouble would be asked every second.
 */
const reconnectWaits = [1000, 1000, 1000, 3000, 11_000]

interface Options {
  /** The connection stands: say hello. */
  onOpen: () => void
  /** Sent every minute. */
  heartbeat?: () => OutgoingMessage
}

type Handler<Op extends IncomingOp = IncomingOp> = (message: IncomingMessage<Op>) => void | Promise<void>
export type MessageHandlers = { [Op in IncomingOp]?: Handler<Op> }

/**
 * The page's connection to its lesson. Whoever wants to send dispatches `setSocketMsg`; what is sent while
 * there is no connection is lost.
 */
export function useLessonSocket({ onOpen, heartbeat }: Options) {
  const store = useStore()
  const listeners = new Set<MessageHandlers>()
  let socket: WebSocket | undefined
  let losses = 0
  let reconnectTimer: number | undefined
  let heartbeatTimer: number | undefined

  function initws(): void {
    closews()
    connect()
  }

  function connect(): void {
    const { domain } = store.state.serverInfo
    const host = domain ? `https://${domain}` : getApiHost()
    const opened = new WebSocket(`${host.replace('https', 'wss')}/wsapp/`)
    socket = opened
    opened.onopen = () => {
      if (heartbeat) heartbeatTimer = window.setInterval(() => sendMsg(heartbeat()), 60_000)
      onOpen()
    }
    opened.onmessage = ({ data }) => processMessage(data)
    opened.onclose = () => {
      window.clearInterval(heartbeatTimer)
      reconnectTimer = window.setTimeout(connect, reconnectWaits[losses])
      losses = (losses + 1) % reconnectWaits.length
    }
  }

  /** Ends the connection for good. */
  function closews(): void {
    window.clearTimeout(reconnectTimer)
    window.clearInterval(heartbeatTimer)
    if (!socket) return
    socket.onopen = socket.onmessage = socket.onclose = null
    socket.close()
    socket = undefined
  }

  function sendMsg(message: OutgoingMessage): void {
    if (socket?.readyState !== WebSocket.OPEN) return
    const frame = JSON.stringify(message)
    socket.send(frame)
    const line = message.op === 'touchdata' ? message.op : frame
    requestIdleCallback(() => console.log('[lesson socket] sent %s', maskSecrets(line)))
  }

  function processMessage(frame: string): void {
    const message = parse(frame)
    if (!message) return
    const takers = [...listeners].filter(handlers => Object.hasOwn(handlers, message.op))
    if (takers.length === 0) console.log('[lesson socket] nobody takes', message.op)
    for (const handlers of takers) void run(handlers[message.op] as Handler, message)
  }

  /** Hears of these messages while the calling component is there. */
  function onMessages(handlers: MessageHandlers): void {
    listeners.add(handlers)
    onScopeDispose(() => listeners.delete(handlers))
  }

  onBeforeUnmount(closews)
  // The line from before may be dead, which would show only after minutes, and one that is dead closes slowly.
  useEventListener(window, 'online', () => socket && initws())
  // Not a watcher: it would see only the last of two messages in one tick.
  onBeforeUnmount(
    store.subscribe(({ type, payload }) => {
      if (type === 'setSocketMsg' && payload) sendMsg(payload)
    }),
  )

  return { initws, closews, sendMsg, onMessages }
}

/** One that fails disturbs no other. */
async function run(handle: Handler, message: IncomingMessage): Promise<void> {
  try {
    await handle(message)
  } catch (error) {
    console.error('processMessage:', message.op, error)
  }
}

export type LessonSocket = ReturnType<typeof useLessonSocket>

function parse(frame: string): IncomingMessage | undefined {
  try {
    const message = JSON.parse(frame) as IncomingMessage | null
    return typeof message?.op === 'string' ? message : undefined
  } catch {
    return undefined
  }
}
