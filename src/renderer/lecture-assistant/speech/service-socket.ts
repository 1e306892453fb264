/** Values of `readyState`. */
const SpeechSocketState = { INITIAL: -2, OPEN: 1, CLOSED: 3, STARTED: 4 } as const
type SpeechSocketState = (typeof SpeechSocketState)[keyof typeof SpeechSocketState]

interface ServiceEvent {
  header?: { name?: string; status?: number }
  payload?: unknown
}

const success = 20000000
/** How long the service may take to confirm a start. */
const startTimeout = 10_000

/**
 * A connection to one of the speech services. It asks the service to start, and sends what has been queued once the
 * service has confirmed. The address holds a credential: never log it, nor an event of the socket.
 */
export abstract class ServiceSocket<Queued> {
  readyState: SpeechSocketState = SpeechSocketState.INITIAL
  isConnected = false
  isConnecting = false
  readonly messageQueue: Queued[] = []
  private socket?: WebSocket

  constructor(
    private readonly url: string,
    private readonly names: { namespace: string; started: string },
  ) {}

  /** Sends the command that starts the service's work. */
  protected abstract start(): void
  protected abstract sendQueued(message: Queued): void
  protected abstract receive(name: string | undefined, payload: unknown): void
  protected receiveBytes?(bytes: ArrayBuffer): void
  protected closed?(): void

  /** Resolves when the service has confirmed the start, or at once if a socket is open or being opened. */
  connect(): Promise<void> {
    if (this.isConnecting || this.isConnected) return Promise.resolve()
    this.destroy()
    this.isConnecting = true
    const socket = new WebSocket(this.url)
    socket.binaryType = 'arraybuffer'
    this.socket = socket
    // A socket that was replaced may still report something.
    const isCurrent = () => this.socket === socket

    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => socket.close(), startTimeout)
      socket.onopen = () => {
        if (!isCurrent()) return
        this.readyState = SpeechSocketState.OPEN
        this.isConnected = true
        this.isConnecting = false
        this.start()
      }
      socket.onmessage = ({ data }: MessageEvent<string | ArrayBuffer>) => {
        if (!isCurrent()) return
        if (typeof data !== 'string') return this.receiveBytes?.(data)
        this.receiveText(data)
        if (!this.isStarted) return
        clearTimeout(timer)
        resolve()
      }
      socket.onclose = ({ code, reason }) => {
        clearTimeout(timer)
        reject(new Error(`The socket closed with ${code}`))
        if (!isCurrent()) return
        console.log(`[${this.names.namespace}] closed:`, code, reason)
        this.forgetSocket()
        this.closed?.()
      }
    })
  }

  private receiveText(text: string): void {
    try {
      const { header, payload } = JSON.parse(text) as ServiceEvent
      if (!header) return
      if (header.status !== success) {
        return console.error(`[${this.names.namespace}] refused:`, header.name, header.status)
      }
      if (header.name === this.names.started) {
        this.readyState = SpeechSocketState.STARTED
        this.flushMessageQueue()
      }
      this.receive(header.name, payload)
    } catch (error) {
      console.error(`[${this.names.namespace}] exception:%s`, error)
    }
  }

  /** Sends what is queued, in order. */
  flushMessageQueue(): void {
    while (this.isStarted && this.messageQueue.length) this.sendQueued(this.messageQueue.shift()!)
  }

  protected get isStarted(): boolean {
    return this.isConnected && this.readyState === SpeechSocketState.STARTED
  }

  /** What was sent and has not left yet. */
  protected get unsentBytes(): number {
    return this.socket?.bufferedAmount ?? 0
  }

  /** Returns false if the socket is not open. */
  protected send(data: object | Uint8Array<ArrayBuffer>): boolean {
    if (this.socket?.readyState !== WebSocket.OPEN) return false
    this.socket.send(data instanceof Uint8Array ? data : JSON.stringify(data))
    return true
  }

  private forgetSocket(): void {
    this.socket = undefined
    this.readyState = SpeechSocketState.CLOSED
    this.isConnected = false
    this.isConnecting = false
  }

  /** Closes the socket without notice. */
  destroy(): void {
    const { socket } = this
    if (!socket) return
    this.forgetSocket()
    socket.close()
  }
}
