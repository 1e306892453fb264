import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping'
import { EventEmitter } from 'node:events'
import type { Readable, Writable } from 'node:stream'

type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events

interface Message {
  id?: number
  method?: string
  params?: unknown
  sessionId?: string
  result?: unknown
  error?: { message: string }
}

/** A DevTools session with one page, or with the browser itself. */
export class DevToolsSession {
  private readonly events = new EventEmitter().setMaxListeners(0)
  /** Resolves when the page has closed, or the session is disposed. */
  readonly ended = new Promise<void>(done => this.events.once('ended', done))

  constructor(
    private readonly connection: DevToolsConnection,
    readonly id?: string,
  ) {}

  send<M extends keyof Commands>(
    method: M,
    ...params: Commands[M]['paramsType']
  ): Promise<Commands[M]['returnType']> {
    return this.connection.send(method, params[0], this.id) as Promise<Commands[M]['returnType']>
  }

  /** Sends and ignores the result, because the page may be closing. */
  tell<M extends keyof Commands>(method: M, ...params: Commands[M]['paramsType']): void {
    this.send(method, ...params).catch(() => {})
  }

  on<E extends keyof Events>(event: E, listener: (...params: Events[E]) => void): () => void {
    this.events.on(event, listener)
    return () => this.events.off(event, listener)
  }

  /** The session of a child target, such as an out-of-process frame. */
  child(id: string): DevToolsSession {
    return this.connection.session(id)
  }

  receive(event: string, params?: unknown): void {
    this.events.emit(event, params)
  }

  /** Stops listening; events that the page sends while it closes are dropped. */
  end(): void {
    if (this.id) this.connection.end(this.id)
  }
}

/**
 * While requests are watched, every message of every socket is reported as well. Those are many and large,
 * so they are dropped unparsed.
 */
const noise = Buffer.from('{"method":"Network.webSocketFrame')

interface Question {
  sessionId?: string
  done(result: unknown): void
  failed(error: Error): void
}

/** The browser's end of `--remote-debugging-pipe`: JSON messages, each ended by a zero byte. */
export class DevToolsConnection {
  readonly browser = new DevToolsSession(this)
  private readonly sessions = new Map<string, DevToolsSession>()
  private readonly waiting = new Map<number, Question>()
  private lastId = 0
  private closed = false

  constructor(
    private readonly output: Writable,
    input: Readable,
  ) {
    let unfinished: Buffer[] = []
    input.on('data', (piece: Buffer) => {
      let start = 0
      for (let end = piece.indexOf(0); end >= 0; end = piece.indexOf(0, start)) {
        unfinished.push(piece.subarray(start, end))
        const text = Buffer.concat(unfinished)
        unfinished = []
        start = end + 1
        if (text.subarray(0, noise.length).equals(noise)) continue
        // Dispatched separately, so that a throwing listener does not lose the rest of the chunk.
        queueMicrotask(() => this.receive(JSON.parse(text.toString()) as Message))
      }
      unfinished.push(piece.subarray(start))
    })
    input.on('close', () => this.close())
    input.on('error', () => this.close())
    output.on('error', () => this.close())
  }

  session(id: string): DevToolsSession {
    let session = this.sessions.get(id)
    if (!session) this.sessions.set(id, (session = new DevToolsSession(this, id)))
    return session
  }

  send(method: string, params: unknown, sessionId?: string): Promise<unknown> {
    if (this.closed) return Promise.reject(new Error(`${method}: the browser has gone`))
    const id = ++this.lastId
    return new Promise((done, failed) => {
      const fail = (error: Error) => failed(new Error(`${method}: ${error.message}`))
      this.waiting.set(id, { sessionId, done, failed: fail })
      this.output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
    })
  }

  private receive({ id, method, params, sessionId, result, error }: Message): void {
    if (id !== undefined) {
      const waiting = this.waiting.get(id)
      this.waiting.delete(id)
      if (error) waiting?.failed(new Error(error.message))
      else waiting?.done(result)
    } else if (method) {
      const session = sessionId ? this.sessions.get(sessionId) : this.browser
      session?.receive(method, params)
      if (method === 'Target.detachedFromTarget') this.end((params as { sessionId: string }).sessionId)
    }
  }

  end(sessionId: string): void {
    const session = this.sessions.get(sessionId)
    this.sessions.delete(sessionId)
    session?.receive('ended')
    this.giveUp('the page has closed', question => question.sessionId === sessionId)
  }

  private close(): void {
    this.closed = true
    this.giveUp('the browser has gone', () => true)
  }

  /** Rejects the commands that can no longer be answered. */
  private giveUp(reason: string, concerns: (question: Question) => boolean): void {
    for (const [id, question] of this.waiting) {
      if (!concerns(question)) continue
      this.waiting.delete(id)
      question.failed(new Error(reason))
    }
  }
}
