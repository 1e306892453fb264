import type { OutgoingMessage } from '@/shared/lesson-messages'
import type { RunningService } from '../../scripts/launch'
import { Caller, type LessonLine } from '../../service/caller'
import type { Fault } from '../../service/core/faults'
import type { Entry, RequestEntry } from '../../service/core/journal'

interface Person {
  id: number
  name: string
  /** 1 is a teacher, 2 a student. */
  occupation: number
}

export interface LessonState {
  id: string
  title: string
  classroom: string
  inviteCode: string
  endedAt: number | null
  announced: boolean
  checkins: number
  connected: { name: string; role: 'addin' | 'student' }[]
}

interface CheckIn {
  lessonId: string
  classroomId: number
  identityId: number
  lessonToken: string
}

/** Somebody who has checked in to a lesson. */
export interface Visitor extends Pick<CheckIn, 'lessonId' | 'classroomId'> {
  phone: Caller
  /** Opens the lesson socket. "addin" is the presenter's role. */
  connect: (role: 'addin' | 'student') => Promise<LessonLine>
}

/** The service's side of a journey: other people's phones, the service's state, and injected faults. */
export class School {
  /** For the console calls that have no method here. */
  readonly console: Caller

  /** `host` chooses the edition; the main one by default. */
  constructor(
    private readonly service: RunningService,
    private readonly host?: string,
  ) {
    this.console = new Caller(service.address, host)
  }

  async people(): Promise<Person[]> {
    const reply = await this.console.get('/phone/calls/people')
    return reply['people'] as Person[]
  }

  /** Makes requests as this person, signed in. */
  async phoneOf(name: string): Promise<Caller> {
    const person = (await this.people()).find(one => one.name === name)
    if (!person) throw new Error(`The school has nobody called ${name}.`)
    const phone = new Caller(this.service.address, this.host)
    const { session } = await phone.post('/phone/calls/sign-in', { personId: person.id })
    phone.cookie = `sid=${String(session)}`
    return phone
  }

  /** Checks somebody in to a lesson by its invite code. */
  async checkIn(name: string, inviteCode: string): Promise<Visitor> {
    const phone = await this.phoneOf(name)
    const { data } = await phone.post<CheckIn>('/api/v3/lesson/checkin', {
      inviteCode,
      source: 1,
      joinIfNotIn: true,
    })
    const { lessonId, classroomId, identityId: userid, lessonToken: auth } = data
    const connect = (role: 'addin' | 'student') => phone.join({ lessonid: lessonId, userid, auth, role })
    return { phone, lessonId, classroomId, connect }
  }

  async lessons(): Promise<LessonState[]> {
    return (await this.console.get('/_control/state'))['lessons'] as LessonState[]
  }

  /** Their titles. */
  async runningLessons(): Promise<string[]> {
    return (await this.lessons()).filter(({ endedAt }) => endedAt === null).map(({ title }) => title)
  }

  async lesson(idOrInviteCode: string): Promise<LessonState> {
    const found = (await this.lessons()).find(one => [one.id, one.inviteCode].includes(idOrInviteCode))
    if (!found) throw new Error(`The service has no lesson ${idOrInviteCode}.`)
    return found
  }

  /** Names of those who have a socket to the lesson, optionally in one role only. */
  async connected(lessonId: string, role?: 'addin' | 'student'): Promise<string[]> {
    const { connected } = await this.lesson(lessonId)
    return connected.filter(one => !role || one.role === role).map(({ name }) => name)
  }

  /** Requests and socket messages after entry number `since`, or those of one kind. */
  async log(since = 0, kind = ''): Promise<Entry[]> {
    return Object.values(await this.console.get(`/_control/log?since=${since}&kind=${kind}`)).filter(
      (entry): entry is Entry => typeof entry === 'object' && entry !== null && 'kind' in entry,
    )
  }

  /** The socket messages that the service has received. */
  async received(): Promise<OutgoingMessage[]> {
    return (await this.log(0, 'in')).flatMap(entry =>
      entry.kind === 'in' ? [entry.message as OutgoingMessage] : [],
    )
  }

  /** Posts to the console (see service/README.md). Throws if the console rejects the call. */
  async control(what: string, body: object = {}) {
    const reply = await this.console.post(`/_control/${what}`, body)
    if (reply.status !== 200) throw new Error(`/_control/${what} failed: ${JSON.stringify(reply)}`)
    return reply
  }

  /** Makes the next request to `path` fail, or the next `times` requests. */
  fail(path: string, fault: Partial<Omit<Fault, 'path'>>) {
    return this.control('fail', { path, ...fault })
  }

  /** Sends a socket message from the service to everybody in the lesson. */
  push(lessonId: string, message: object) {
    return this.control('push', { lessonId, message })
  }
}

export const isRequest = (entry: Entry): entry is RequestEntry => entry.kind === 'request'
