/** One JSON text frame of the SFU's signalling channel. */
type Envelope =
  | { request: true; id: number; method: string; data: unknown }
  | { response: true; id: number; ok: true; data: unknown }
  | { response: true; id: number; ok: false; errorCode: number; errorReason: string }
  | { notification: true; method: string; data: unknown }

export interface IncomingRequest {
  method: string
  data: unknown
  accept: (data?: unknown) => void
  reject: (errorCode: number, errorReason: string) => void
}

export interface PeerHandlers {
  onRequest: (request: IncomingRequest) => void
  onNotification: (method: string, data: unknown) => void
}

/**
 * Both in milliseconds: with 10 requests already waiting, a new one gets 22,500 + 10 × 150 =
 * 24,000.
 */
const requestTimeout = 22_500
const timeoutPerWaitingRequest = 150

/** Requests, responses and notifications over one open socket. Client and server use the same envelope. */
export class SignallingPeer {
  /**
   * By request id. Each function removes its own entry, so a response that comes late or twice
   * finds nothing and is ignored.
   */
  private readonly waiting = new Map<number, (outcome: { data: unknown } | Error) => void>()

  constructor(
    private readonly sendText: (text: string) => void,
    private readonly handlers: PeerHandlers,
  ) {}

  request(method: string, data: unknown = {}): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const id = Math.floor(Math.random() * 2 ** 48)
      // Sent before anything is stored: if sendText throws, the promise rejects and leaves no
      // timer or entry behind.
      this.send({ request: true, id, method, data })
      const timeout = requestTimeout + timeoutPerWaitingRequest * this.waiting.size
      const timer = setTimeout(() => this.waiting.get(id)?.(new Error(`${method} timed out`)), timeout)
      this.waiting.set(id, outcome => {
        clearTimeout(timer)
        this.waiting.delete(id)
        if (outcome instanceof Error) reject(outcome)
        else resolve(outcome.data)
      })
    })
  }

  notify(method: string, data: unknown = {}): void {
    this.send({ notification: true, method, data })
  }

  receive(text: string): void {
    const message = parse(text)
    if (!message) return console.error('[signalling] dropped a malformed message')
    if ('response' in message) {
      // The caller sees only the reason, as the error's message.
      this.waiting.get(message.id)?.(message.ok ? { data: message.data } : new Error(message.errorReason))
    } else if ('request' in message) {
      const { id, method, data } = message
      // Nothing answers by itself: the handler has to call accept or reject, now or later, and the
      // id kept here ties the answer to its request.
      this.handlers.onRequest({
        method,
        data: data ?? {},
        // JSON.stringify would leave out an undefined `data`, so an empty object stands in.
        accept: (data = {}) => this.send({ response: true, id, ok: true, data }),
        reject: (errorCode, errorReason) =>
          this.send({ response: true, id, ok: false, errorCode, errorReason }),
      })
    } else if ('notification' in message) {
      this.handlers.onNotification(message.method, message.data ?? {})
    }
  }

  /** Fails the requests that are still waiting. */
  close(): void {
    // Each call also clears its timer and deletes its entry, which a Map allows during iteration.
    for (const settle of this.waiting.values()) settle(new Error('The signalling channel closed'))
  }

  private send(message: Envelope): void {
    this.sendText(JSON.stringify(message))
  }
}

/**
 * Broken JSON and plain values such as 12 or null all give undefined, so `receive` logs them
 * instead of throwing.
 */
function parse(text: string): Envelope | undefined {
  try {
    const message: unknown = JSON.parse(text)
    return message && typeof message === 'object' ? (message as Envelope) : undefined
  } catch {
    return undefined
  }
}
