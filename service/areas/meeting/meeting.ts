import { Roles, teaches } from '@/shared/constants'
import type { MeetingConfig } from '@/shared/records/meeting'
import { ServiceError } from '../../core/errors'
import type { LessonCall } from '../../core/router'
import { perLesson, perWorld } from '../../core/state'
import type { World } from '../../core/world'
import { isGuestOf } from '../director-lessons/guests'
import { roleIn, type Lesson } from '../lessons/lessons'
import type { Person } from '../people/people'
import { addEvent } from '../timeline/timeline'

export interface Participant {
  person: Person
  role: string
  /** The sign-in that joined. A later join from another device takes its place. */
  sid: string
  audio: boolean
  video: boolean
}

interface Interactive {
  provider: number
  /** The ban on speaking, and who may share a screen. */
  fsState: number
  fssState: number
  share?: MeetingConfig['shareInfo']
}

/** The school's engine, if the console has chosen one. Otherwise the teacher's client chooses. */
export const meetingSettingsOf = perWorld((): { provider?: number } => ({}))

export const interactiveOf = perLesson((): { running?: Interactive } => ({}))

/** The people in the lesson's video meeting by identity id. */
export const participantsOf = perLesson(() => new Map<number, Participant>())

/** Role names as the meeting's messages spell them. */
const roleNames: Record<Roles, string> = {
  [Roles.TEACHER]: 'lecturer',
  [Roles.COLLABORATOR]: 'collaborator',
  [Roles.STUDENT]: 'student',
  [Roles.AUDITORS]: 'student',
}

type InLesson = Pick<LessonCall, 'sockets' | 'lesson'>

export const isInteractive = (lesson: Lesson) => Boolean(interactiveOf(lesson).running) && !lesson.endedAt

/** A director's meeting is for those who teach and for its guests. */
export const isOfferedMeeting = (world: World, lesson: Lesson, person: Person): boolean =>
  isInteractive(lesson) &&
  (lesson.liveCasterId === undefined ||
    teaches(roleIn(world, lesson, person)) ||
    isGuestOf(world, lesson, person))

export function runningMeeting(lesson: Lesson): Interactive {
  if (!isInteractive(lesson)) throw new ServiceError(400, '互动直播未开启')
  return interactiveOf(lesson).running!
}

/** Starting a running meeting again changes nothing. */
export function startInteractive({ world, sockets, lesson }: LessonCall, wanted: number): void {
  if (lesson.endedAt) throw new ServiceError(400, '已经下课')
  const provider = meetingSettingsOf(world).provider ?? wanted
  if (isInteractive(lesson)) return
  interactiveOf(lesson).running = { provider, fsState: 0, fssState: 0 }
  const event = addEvent(lesson, 'INTERACTIVE_ON')
  sockets.push(lesson.id, { op: 'startinteractive', lessonid: lesson.id, event })
}

export function endInteractive({ sockets, lesson }: InLesson): void {
  if (!interactiveOf(lesson).running) return
  interactiveOf(lesson).running = undefined
  participantsOf(lesson).clear()
  const event = addEvent(lesson, 'INTERACTIVE_OFF')
  sockets.push(lesson.id, { op: 'endinteractive', lessonid: lesson.id, event })
}

export function joinMeeting(call: LessonCall, devices: { audio: boolean; video: boolean }): void {
  const { world, sockets, lesson, person, session } = call
  runningMeeting(lesson)
  const { identityId: uid, name, avatar } = person
  const role = roleNames[roleIn(world, lesson, person) ?? Roles.STUDENT]
  participantsOf(lesson).set(uid, { person, role, sid: session.sid, ...devices })
  sockets.push(lesson.id, { op: 'userjoin', uid, name, avatar, role, ...devices })
}

export function leaveMeeting(call: LessonCall<never>): void {
  const { sockets, lesson, person, session } = call
  if (participantsOf(lesson).get(person.identityId)?.sid !== session.sid) return
  endShare(call)
  participantsOf(lesson).delete(person.identityId)
  sockets.push(lesson.id, { op: 'userleave', uid: person.identityId })
}

export function setDevice(call: InLesson, uid: number, type: 'audio' | 'video', value: boolean): void {
  const { sockets, lesson } = call
  const participant = participantsOf(lesson).get(uid)
  if (!participant) return
  participant[type] = value
  sockets.push(lesson.id, { op: 'changedevice', lessonid: lesson.id, uid, type, value })
}

/** Ends the caller's own share, not the one that has replaced it. */
export function endShare({ sockets, lesson, person }: LessonCall<never>): void {
  const { running } = interactiveOf(lesson)
  if (running?.share?.identityId !== person.identityId) return
  running.share = undefined
  sockets.push(lesson.id, { op: 'endsharescreen', uid: person.identityId })
}
