import type { IncomingMessage as Request } from 'node:http'
import type { Duplex } from 'node:stream'
import { WebSocket, WebSocketServer, type RawData } from 'ws'
import { teaches } from '@/shared/constants'
import type { IncomingMessage, OutgoingMessage } from '@/shared/lesson-messages'
import { roleIn, type Lesson } from '../areas/lessons/lessons'
import type { Person } from '../areas/people/people'
import { signInOf, type LessonToken } from '../areas/sign-in/sign-in'
import { mergeFields, type Area } from './area'
import type { FrameEntry, Journal } from './journal'
import { Ops, type MemberCall } from './ops'
import type { World } from './world'

/** One connection to a lesson. `person` and `lesson` are unset until its hello is accepted. */
export interface Member {
  readonly socket: WebSocket
  person?: Person
  lesson?: Lesson
  /** "addin" presents the lesson, which only its teachers may; "student" watches it. */
  role: 'addin' | 'student'
  version: number
  /** The check-in that authorised it; a client reuses it when it reconnects. */
  checkin?: LessonToken
}

/** A member that reads too slowly is disconnected when this many bytes are queued for it. */
const maxBacklog = 8 * 1024 * 1024

/** The lesson sockets of one edition: who is connected to which lesson, and sending to them. */
export class LessonSockets {
  private readonly server = new WebSocketServer({ noServer: true, maxPayload: 4 * 1024 * 1024 })
  private readonly connected = new Set<WebSocket>()
  private readonly members = new Map<string, Set<Member>>()
  private readonly ops = new Ops()

  constructor(
    private readonly world: World,
    private readonly areas: readonly Area[],
    private readonly journal: Journal,
  ) {
    for (const area of areas) area.ops?.(this.ops)
  }

  accept(request: Request, connection: Duplex, head: Buffer): void {
    this.server.handleUpgrade(request, connection, head, socket => {
      const member: Member = { socket, role: 'student', version: 0 }
      this.connected.add(socket)
      socket.on('message', data => this.receive(member, data))
      socket.on('error', () => socket.terminate())
      socket.on('close', () => {
        this.connected.delete(socket)
        this.leave(member)
      })
    })
  }

  private receive(member: Member, data: RawData): void {
    const text = (data as Buffer).toString()
    const message = parse(text)
    if (!message || this.world.discarded.aborted) return
    const { person, lesson } = member
    const lessonId = lesson?.id ?? String(message.lessonid ?? '')
    const entry = this.note('in', lessonId, person ? [person.identityId] : [], 1, message, text.length)
    try {
      if (!this.dispatch(member, message)) entry.refused = true
    } catch (error) {
      // One malformed message must not end the service.
      entry.refused = true
      console.error(`op "${message.op}" failed:`, error)
    }
    // A hello identifies its sender only once it has been accepted.
    if (member.person) entry.people = [member.person.identityId]
  }

  /** Returns false if the member may not send this message. */
  private dispatch(member: Member, message: OutgoingMessage): boolean {
    const { person, lesson } = member
    if (message.op === 'hello') this.hello(member, message)
    else if (message.op === 'detectlesson') this.detectLesson(member, message)
    else if (!person || !lesson) return false
    else return this.handle({ world: this.world, sockets: this, member, person, lesson }, message)
    return true
  }

  private handle(call: MemberCall, message: OutgoingMessage): boolean {
    const { member, lesson } = call
    const handle = this.ops.handlerFor(message.op, call)
    handle?.({
      ...call,
      message,
      answer: reply => this.send([member], lesson.id, reply),
      relay: (reply = message as IncomingMessage) => this.push(lesson.id, reply, { except: member }),
      broadcast: (reply = message as IncomingMessage) => this.push(lesson.id, reply),
    })
    return handle !== undefined
  }

  /** Accepts a member whose token proves a check-in, and closes any other connection. */
  private hello(member: Member, message: OutgoingMessage<'hello'>): void {
    const { world } = this
    const checkin = signInOf(world).lessonTokens.get(String(message.auth))
    const lesson = world.lessons.get(checkin?.lessonId ?? '')
    const person = world.people.get(checkin?.personId ?? 0)
    const known = [person?.identityId, person?.id].map(String).includes(String(message.userid))
    if (!lesson || !person || !known || String(message.lessonid ?? lesson.id) !== lesson.id) {
      return member.socket.close(1008, 'not checked in')
    }
    // The lesson ended while the member was disconnected.
    if (lesson.endedAt) return this.send([member], lesson.id, { op: 'lessonfinished', lessonid: lesson.id })
    this.leave(member)
    const role = message.role === 'addin' && teaches(roleIn(world, lesson, person)) ? 'addin' : 'student'
    Object.assign(member, { person, lesson, checkin, role, version: Number(message.version) || 0 })
    // A client may reconnect before its old connection has timed out.
    for (const old of this.in(lesson.id)) if (old.checkin === checkin) old.socket.terminate()
    const others = this.members.get(lesson.id)
    if (others) others.add(member)
    else this.members.set(lesson.id, new Set([member]))
    const call = { world, sockets: this, member, person, lesson }
    this.send([member], lesson.id, {
      ...mergeFields(this.areas.map(area => area.hello?.(call))),
      op: 'hello',
      lessonid: lesson.id,
      addinversion: this.presenter(lesson.id)?.version ?? 0,
    })
    if (role === 'addin') this.seatPresenter(member, lesson.id)
  }

  /**
   * Only one client presents a lesson. When a second one claims to, the one that checked in earlier is asked to
   * hand over. A client of the same teacher does so without asking the user.
   */
  private seatPresenter(member: Member, lessonId: string): void {
    for (const other of this.in(lessonId)) {
      if (other === member || other.role !== 'addin') continue
      const [early, late] = other.checkin!.time <= member.checkin!.time ? [other, member] : [member, other]
      const { identityId: userid, name } = late.person!
      if (early.person === late.person) early.role = 'student'
      this.send([early], lessonId, { op: 'deprive', lessonid: lessonId, userid, name })
    }
  }

  /** Tells who presents the lesson and who announced it. */
  private detectLesson(member: Member, message: OutgoingMessage<'detectlesson'>): void {
    const lesson = this.world.lessons.get(String(message.lessonid))
    if (!lesson) return
    const presenter = this.presenter(lesson.id)
    this.send([member], lesson.id, {
      op: 'detectlesson',
      lessonid: lesson.id,
      addinuid: presenter?.person?.identityId ?? '',
      addinname: presenter?.person?.name ?? '',
      addinversion: presenter?.version ?? 0,
      wakeuid: lesson.announcedBy,
    })
  }

  /** The member that most recently connected as presenter. */
  presenter(lessonId: string): Member | undefined {
    return this.in(lessonId).findLast(({ role }) => role === 'addin')
  }

  /** The members of a lesson, in the order in which they came. */
  in(lessonId: string): Member[] {
    return [...(this.members.get(lessonId) ?? [])]
  }

  /** Sends to everybody in the lesson, or to those of one role or one identity id. */
  push(
    lessonId: string,
    message: IncomingMessage,
    to: {
      except?: Member
      role?: Member['role']
      identityId?: number
      only?: (member: Member) => boolean
    } = {},
  ): void {
    const receivers = this.in(lessonId).filter(
      member =>
        member !== to.except &&
        (to.only?.(member) ?? true) &&
        (to.role === undefined || member.role === to.role) &&
        (to.identityId === undefined || member.person?.identityId === to.identityId),
    )
    this.send(receivers, lessonId, message)
  }

  private send(receivers: Member[], lessonId: string, message: IncomingMessage): void {
    const frame = Buffer.from(JSON.stringify(message))
    for (const { socket } of receivers) {
      if (socket.readyState !== WebSocket.OPEN) continue
      if (socket.bufferedAmount > maxBacklog) socket.terminate()
      else socket.send(frame, { binary: false })
    }
    const people = receivers.slice(0, 20).map(({ person }) => person?.identityId ?? 0)
    this.note('out', lessonId, people, receivers.length, message, frame.length)
  }

  private note(
    kind: 'in' | 'out',
    lessonId: string,
    people: number[],
    count: number,
    message: unknown,
    bytes: number,
  ): FrameEntry {
    return this.journal.frame({ kind, host: this.world.host, lessonId, people, count, message }, bytes * 3)
  }

  /** Terminates connections without a close frame, like a network failure. */
  cut(lessonId?: string): number {
    const sockets = lessonId ? this.in(lessonId).map(({ socket }) => socket) : [...this.connected]
    for (const socket of sockets) socket.terminate()
    return sockets.length
  }

  private leave(member: Member): void {
    const lessonId = member.lesson?.id
    if (!lessonId) return
    const others = this.members.get(lessonId)
    others?.delete(member)
    if (others?.size === 0) this.members.delete(lessonId)
  }
}

function parse(text: string): OutgoingMessage | undefined {
  try {
    const message = JSON.parse(text) as OutgoingMessage | null
    return typeof message?.op === 'string' ? message : undefined
  } catch {
    return undefined
  }
}
