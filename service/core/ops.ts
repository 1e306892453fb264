import { teaches } from '@/shared/constants'
import type { IncomingMessage, IncomingOp, OutgoingMessage, OutgoingOp } from '@/shared/lesson-messages'
import { roleIn, type Lesson } from '../areas/lessons/lessons'
import type { Person } from '../areas/people/people'
import type { LessonSockets, Member } from './lesson-sockets'
import type { World } from './world'

/** A member whose hello was accepted. */
export interface MemberCall {
  world: World
  sockets: LessonSockets
  member: Member
  person: Person
  lesson: Lesson
}

/** A message from a member. */
export interface OpCall<Op extends OutgoingOp = OutgoingOp> extends MemberCall {
  message: OutgoingMessage<Op>
  /** Sends to the sender only. */
  answer: (message: IncomingMessage) => void
  /** Sends to everybody else in the lesson; by default the message as it came. */
  relay: (message?: IncomingMessage) => void
  /** Sends to everybody in the lesson, the sender included; by default the message as it came. */
  broadcast: (message?: IncomingMessage) => void
}

/**
 * Who may send an op: the client that presents the lesson; any of its teachers, also while watching or on a phone;
 * or every member.
 */
export type Sender = 'presenter' | 'teacher' | 'anyone'

type Handler<Op extends OutgoingOp = OutgoingOp> = (call: OpCall<Op>) => void

const relayUnchanged: Handler = ({ relay }) => relay()

/** `LessonSockets` answers these itself, because they come before a member is known. */
const handshakeOps = ['hello', 'detectlesson']

/** The handlers of the lesson socket. An op without one is relayed unchanged, from the presenter only. */
export class Ops {
  private readonly table = new Map<string, { sender: Sender; handle: Handler }>()

  presenter<Op extends OutgoingOp>(op: Op, handle: Handler<Op>): void {
    this.add(op, 'presenter', handle)
  }

  teacher<Op extends OutgoingOp>(op: Op, handle: Handler<Op>): void {
    this.add(op, 'teacher', handle)
  }

  anyone<Op extends OutgoingOp>(op: Op, handle: Handler<Op>): void {
    this.add(op, 'anyone', handle)
  }

  /** Lets others than the presenter send ops that are relayed unchanged. */
  relayFrom(sender: Sender, ...ops: IncomingOp[]): void {
    for (const op of ops) this.add(op, sender, relayUnchanged)
  }

  private add<Op extends OutgoingOp>(op: string, sender: Sender, handle: Handler<Op>): void {
    if (this.table.has(op) || handshakeOps.includes(op)) throw new Error(`The op "${op}" is registered twice`)
    this.table.set(op, { sender, handle: handle as Handler })
  }

  /** Returns undefined if this member may not send the op. */
  handlerFor(op: string, call: MemberCall): Handler | undefined {
    const { sender, handle } = this.table.get(op) ?? { sender: 'presenter', handle: relayUnchanged }
    return maySend(sender, call) ? handle : undefined
  }
}

function maySend(sender: Sender, { world, lesson, person, member }: MemberCall): boolean {
  if (sender === 'anyone') return true
  return sender === 'presenter' ? member.role === 'addin' : teaches(roleIn(world, lesson, person))
}
