import { setMaxListeners } from 'node:events'
import { WebSocket } from 'ws'
import type { IncomingMessage, IncomingOp } from '@/shared/lesson-messages'
import type { LessonSocketMessage } from '@/shared/records/lesson'
import type { Caller } from '../../caller'
import { schedule } from '../../core/state'
import type { Lesson } from '../lessons/lessons'
import type { Person } from '../people/people'
import { Dice, type Range } from './dice'

/** Sets up one student's listeners and timers. It runs after the check-in and before the socket's hello. */
export type Behaviour = (student: SimulatedStudent) => void

/** How a phone names the lesson at check-in. */
export type Ticket = { lessonId: string } | { inviteCode: string; joinIfNotIn: true }

interface CheckedIn {
  lessonId: string
  identityId: number
  lessonToken: string
}

const reconnectDelay: Range = [1000, 2500]

/** A student's phone without its page. It reaches the service over HTTP and the lesson socket only. */
export class SimulatedStudent {
  /** The same student makes the same choices in every run. */
  readonly dice: Dice
  lessonId = ''
  private socket?: WebSocket
  private role: 'student' | 'addin' = 'student'
  private readonly listeners = new Map<string, ((message: never) => unknown)[]>()
  private readonly lifetime = new AbortController()

  constructor(
    readonly person: Person,
    /** For HTTP calls as this student in this lesson. */
    readonly phone: Caller,
    /** The fields of the console call that started the class, for behaviours that can be tuned. */
    readonly options: Record<string, unknown>,
    /** Only for looking up what a student would know, such as a right answer. */
    readonly lesson: Lesson,
  ) {
    this.dice = new Dice(person.id)
    setMaxListeners(0, this.lifetime.signal)
  }

  get hasLeft(): boolean {
    return this.lifetime.signal.aborted
  }

  /** Calls `listener` for every message with this op. "hello" comes again after a reconnect. */
  on<Op extends IncomingOp>(op: Op, listener: (message: IncomingMessage<Op>) => unknown): void {
    this.listeners.set(op, [...(this.listeners.get(op) ?? []), listener])
  }

  onLeave(listener: () => void): void {
    this.lifetime.signal.addEventListener('abort', listener)
  }

  /** Dropped while the socket is closed, as on a phone. */
  send(message: LessonSocketMessage): void {
    if (this.socket?.readyState !== WebSocket.OPEN) return
    this.socket.send(JSON.stringify({ lessonid: this.lessonId, ...message }))
  }

  /** Runs `task` once after so many milliseconds. Returns a function that cancels it. */
  after(delay: Range, task: () => unknown): () => void {
    return schedule(this.lifetime.signal, this.dice.between(delay), () => void this.run(task))
  }

  /** Runs `task` repeatedly, with a new pause each time. Returns a function that stops it. */
  every(pause: Range, task: () => unknown): () => void {
    const tick = () => {
      cancel = this.after(pause, tick)
      return task()
    }
    let cancel = this.after(pause, tick)
    return () => cancel()
  }

  /** Signs in, checks in and connects. Rejects with the service's reason if it refuses. */
  async enter(ticket: Ticket, behaviours: Behaviour[]): Promise<void> {
    const { session } = await this.phone.post('/phone/calls/sign-in', { personId: this.person.id })
    if (this.hasLeft) return
    this.phone.cookie = `sid=${String(session)}`
    const reply = await this.phone.post<CheckedIn>('/api/v3/lesson/checkin', { ...ticket, source: 1 })
    if (reply.code !== 0) throw new Error(reply.msg)
    if (this.hasLeft) return
    this.lessonId = reply.data.lessonId
    for (const behaviour of behaviours) void this.run(() => behaviour(this))
    this.on('lessonfinished', () => this.leave())
    await new Promise<void>(resolve => {
      this.on('hello', () => resolve())
      this.connect(reply.data).once('close', () => resolve())
    })
  }

  /** Reconnects as the lesson's presenter, which the service allows to teachers only. */
  present(): void {
    this.role = 'addin'
    this.socket?.terminate()
  }

  /** Closes the socket and cancels all timers. */
  leave(): void {
    this.lifetime.abort()
    this.socket?.terminate()
  }

  private connect(checkedIn: CheckedIn): WebSocket {
    const { identityId: userid, lessonToken: auth } = checkedIn
    const socket = (this.socket = this.phone.openSocket())
    socket.on('open', () => this.send({ op: 'hello', role: this.role, userid, auth, version: 5 }))
    socket.on('message', data => {
      if (this.hasLeft) return
      const message = JSON.parse((data as Buffer).toString()) as IncomingMessage
      for (const listener of this.listeners.get(message.op) ?? [])
        void this.run(() => listener(message as never))
    })
    socket.on('error', () => socket.terminate())
    socket.on('close', () => this.after(reconnectDelay, () => this.connect(checkedIn)))
    return socket
  }

  /** A behaviour that fails must not end the service. */
  private async run(task: () => unknown): Promise<void> {
    try {
      await task()
    } catch (error) {
      if (!this.hasLeft) console.error(`The simulated student ${this.person.name} failed:`, error)
    }
  }
}
