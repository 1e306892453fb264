import type { IncomingMessage as Request } from 'node:http'
import type { Duplex } from 'node:stream'
import { WebSocket, WebSocketServer, type RawData } from 'ws'
import type { IncomingMessage, OutgoingMessage, OutgoingOp } from '@/shared/lesson-messages'
import type { Journal } from '../core/journal'
import type { Lesson } from '../world/lessons'
import type { Person } from '../world/people'
import type { LessonToken } from '../world/sign-in'
import type { World } from '../world/world'
import { lessonOps } from './ops'
import { lessonState } from './ops/connection'

/** Somebody's connection to a lesson. Until his hello was accepted, `person` and `lesson` are unset. */
export interface Member {
  readonly socket: WebSocket
  person?: Person
  lesson?: Lesson
  /** "addin" presents the lesson, "student" watches it. */
  role: 'addin' | 'student'
  version: number
  /** The check-in that let him in; a client keeps it when it has to connect again. */
  checkin?: LessonToken
}

/** A message from a member, with what its handler may want to do. */
export interface OpCall<Op extends OutgoingOp = OutgoingOp> {
  world: World
  sockets: LessonSockets
  member: Member & { person: Person; lesson: Lesson }
  message: OutgoingMessage<Op>
  /** Answers the sender alone. */
  answer: (message: IncomingMessage) => void
  /** Hands a message (the one that came, if none is given) to everybody else in the lesson. */
  relay: (message?: IncomingMessage) => void
}

/** A member who reads too slowly for what is sent to him is dropped before he fills the memory. */
const maxBacklog = 8 * 1024 * 1024

/** The live channel of an edition's lessons. */
export class LessonSockets {
  private readonly server = new WebSocketServer({ noServer: true, maxPayload: 4 * 1024 * 1024 })
  private readonly connected = new Set<WebSocket>()
  private readonly members = new Map<string, Set<Member>>()
  private readonly ops = lessonOps()

  constructor(
    private readonly world: () => World,
    private readonly journal: Journal,
  ) {}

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
    if (!message) return
    const { person, lesson } = member
    const lessonId = lesson?.id ?? String(message.lessonid ?? '')
    this.note('in', lessonId, person ? [person.identityId] : [], 1, message, text.length)

    if (message.op === 'hello') return this.hello(member, message)
    if (message.op === 'detectlesson') return this.detectLesson(member, message)
    if (!person || !lesson) return
    const call: OpCall = {
      world: this.world(),
      sockets: this,
      member: { ...member, person, lesson },
      message,
      answer: reply => this.send([member], lesson.id, reply),
      relay: (reply = message as IncomingMessage) => this.push(lesson.id, reply, { except: member }),
    }
    const handle = this.ops.get(message.op)
    if (handle) handle(call)
    else call.relay()
  }

  /** Lets somebody in whose token proves his check-in; anybody else is shown out. */
  private hello(member: Member, message: OutgoingMessage<'hello'>): void {
    const world = this.world()
    const checkin = world.signIn.lessonTokens.get(String(message.auth))
    const lesson = world.lessons.get(checkin?.lessonId ?? '')
    const person = world.people.get(checkin?.personId ?? 0)
    const known = [person?.identityId, person?.id].map(String).includes(String(message.userid))
    if (!lesson || !person || !known || String(message.lessonid ?? lesson.id) !== lesson.id) {
      return member.socket.close(1008, 'not checked in')
    }
    // It ended while his connection was lost.
    if (lesson.endedAt) return this.send([member], lesson.id, { op: 'lessonfinished', lessonid: lesson.id })
    this.leave(member)
    const role = message.role === 'addin' ? 'addin' : 'student'
    Object.assign(member, { person, lesson, checkin, role, version: Number(message.version) || 0 })
    // A client that comes back may be quicker than the end of its old connection.
    for (const old of this.in(lesson.id)) if (old.checkin === checkin) old.socket.terminate()
    const others = this.members.get(lesson.id)
    if (others) others.add(member)
    else this.members.set(lesson.id, new Set([member]))
    this.send([member], lesson.id, {
      op: 'hello',
      lessonid: lesson.id,
      addinversion: this.presenter(lesson.id)?.version ?? 0,
      ...lessonState(lesson),
    })
    if (role === 'addin') this.seatPresenter(member, lesson.id)
  }

  /**
   * One client presents a lesson. Where a second one says that it does, the one whose teacher checked in
   * earlier is asked to hand it over: his own client on another computer does so by itself.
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
    const lesson = this.world().lessons.get(String(message.lessonid))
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

  /** Whoever presents the lesson now: the last one who said so. */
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
    to: { except?: Member; role?: Member['role']; identityId?: number } = {},
  ): void {
    const receivers = this.in(lessonId).filter(
      member =>
        member !== to.except &&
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
  ): void {
    this.journal.frame({ kind, host: this.world().host, lessonId, people, count, message }, bytes * 3)
  }

  /** Drops connections without a word, as a broken network does. */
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
