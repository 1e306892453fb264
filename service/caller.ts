import { setTimeout as sleep } from 'node:timers/promises'
import { WebSocket } from 'ws'
import type { LessonSocketMessage } from '@/shared/records/lesson'

export interface Reply<Data = Record<string, unknown>> {
  status: number
  code?: number
  msg?: string
  data: Data
  [field: string]: unknown
}

/**
 * An HTTP client that keeps the cookie and the newest bearer, as the desktop client does. For tests and
 * simulated students.
 */
export class Caller {
  cookie = ''
  bearer = ''

  /** `host` chooses the edition, the main one if none is given. */
  constructor(
    private readonly address: string,
    private readonly host?: string,
  ) {}

  private url(path: string): string {
    return `${this.address}${this.host ? `/_host/${this.host}` : ''}${path}`
  }

  async call<Data = Record<string, unknown>>(
    method: 'GET' | 'POST',
    path: string,
    body?: object,
    signal?: AbortSignal,
  ): Promise<Reply<Data>> {
    const response = await fetch(this.url(path), {
      method,
      headers: {
        'Content-Type': 'application/json',
        ...(this.cookie && { Cookie: this.cookie }),
        ...(this.bearer && { Authorization: `Bearer ${this.bearer}` }),
      },
      ...(body && { body: JSON.stringify(body) }),
      ...(signal && { signal }),
    })
    const cookie = response.headers.getSetCookie()[0]
    if (cookie) this.cookie = cookie.split(';')[0]!
    this.bearer = response.headers.get('set-auth') ?? this.bearer
    return { ...((await response.json()) as Reply<Data>), status: response.status }
  }

  get = <Data = Record<string, unknown>>(path: string) => this.call<Data>('GET', path)
  post = <Data = Record<string, unknown>>(path: string, body?: object) => this.call<Data>('POST', path, body)

  /** A lesson socket that is still connecting. */
  openSocket(): WebSocket {
    return new WebSocket(this.url('/wsapp/').replace(/^http/, 'ws'))
  }

  /** A connection to a lesson; what comes in is kept in `messages`. */
  async join(hello: { lessonid: string; userid: number; auth: string; role?: string }): Promise<LessonLine> {
    const socket = this.openSocket()
    await new Promise((resolve, reject) => {
      socket.once('open', resolve)
      socket.once('error', reject)
    })
    const line = new LessonLine(socket)
    line.send({ op: 'hello', role: 'student', version: 5, ...hello })
    return line
  }
}

export class LessonLine {
  readonly messages: LessonSocketMessage[] = []
  private readonly taken = new Set<LessonSocketMessage>()

  constructor(readonly socket: WebSocket) {
    socket.on('message', data => this.messages.push(JSON.parse((data as Buffer).toString())))
  }

  send(message: LessonSocketMessage): void {
    this.socket.send(JSON.stringify(message))
  }

  /** The next message with this op that has not been returned yet. Waits up to 30 seconds for it. */
  async next(op: string): Promise<LessonSocketMessage> {
    for (let n = 0; n < 3000; n++) {
      const found = this.messages.find(message => message.op === op && !this.taken.has(message))
      if (found) {
        this.taken.add(found)
        return found
      }
      await sleep(10)
    }
    throw new Error(
      `no other "${op}" among ${this.messages.map(message => message.op).join(', ') || 'nothing'}`,
    )
  }
}
