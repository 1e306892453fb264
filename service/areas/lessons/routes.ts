/*
 * Handles checking in to lessons, opening them and ending them, and tells the connected clients
 * about it. The rules sit in checkIn, startLesson and endLesson, which change the world or throw;
 * the routes then issue credentials and push messages. Entering a lesson puts a new bearer in the
 * reply, and the later calls inside the lesson find their lesson through it.
 */
import { Roles, teaches } from '@/shared/constants'
import { refusal, ServiceError } from '../../core/errors'
import type { Router, SignedInCall } from '../../core/router'
import { isGuestOf } from '../director-lessons/guests'
import { checkIn, endLesson, onLessonEntry, roleIn, startLesson, type Lesson } from './lessons'
import type { Person } from '../people/people'
import { findReservation, holdReservation } from '../reservations/reservations'
import { issueBearer, signInOf } from '../sign-in/sign-in'
import { startMeeting } from '../tencent-meeting/meetings'
import { addEvent } from '../timeline/timeline'
import { secret } from '../../core/world'
import type { LessonSockets } from '../../core/lesson-sockets'

/** Tells all members that the lesson has ended. */
export function announceEnd(sockets: LessonSockets, lesson: Lesson): void {
  // No recipient is named, so the message goes to the whole lesson. Each call also adds a
  // LESSON_FINISH event to it.
  sockets.push(lesson.id, {
    op: 'lessonfinished',
    lessonid: lesson.id,
    event: addEvent(lesson, 'LESSON_FINISH'),
  })
}

function announceCheckIn(sockets: LessonSockets, { id }: Lesson, person: Person): void {
  const { identityId: uid, name, avatar, schoolNumber: sid } = person
  // Only the presenting side hears of a check-in. The uid sent is the identity id, not the person
  // id by which check-ins are stored.
  sockets.push(
    id,
    { op: 'signin', lessonid: id, uid, name, nickname: name, avatar, sid, dt: Date.now() },
    { role: 'addin' },
  )
}

/**
 * Anything but an array counts as no ids; ['12', 13] becomes [12, 13].
 */
const ids = (value: unknown): number[] => (Array.isArray(value) ? value.map(Number) : [])

/** Issues a new bearer that also identifies the lesson. */
export function enterLesson(call: SignedInCall, lesson: Lesson): void {
  call.reply['set-auth'] = issueBearer(call.world, call.session, lesson.id)
}

/** Issues the token that a hello on the lesson's socket needs. */
export function issueLessonToken({ world, person }: SignedInCall, lesson: Lesson): string {
  const token = secret()
  signInOf(world).lessonTokens.set(token, { personId: person.id, lessonId: lesson.id, time: Date.now() })
  return token
}

export function lessonRoutes(routes: Router): void {
  routes.signedIn('POST', '/api/v3/lesson/checkin', call => {
    const { world, sockets, person, text, flag } = call
    const { lesson, classroom, role, first } = checkIn(world, person, {
      lessonId: text('lessonId'),
      inviteCode: text('inviteCode'),
      joinIfNotIn: flag('joinIfNotIn'),
    })
    // Lessons of older clients leave here, after the check-in is recorded but before any bearer or
    // lesson token is issued.
    if (lesson.version !== 5) {
      return { addin_v: lesson.version, is_teacher: teaches(role), lesson_id: lesson.id }
    }
    enterLesson(call, lesson)
    // Coming back to the lesson isn't a first check-in, so a student who reloads the page isn't
    // announced twice.
    if (first && role === Roles.STUDENT) announceCheckIn(sockets, lesson, person)
    return {
      ...onLessonEntry(world, lesson, classroom, person),
      lessonToken: issueLessonToken(call, lesson),
      identityId: person.identityId,
      identityName: person.name,
      identityNumber: person.schoolNumber,
      isGuest: isGuestOf(world, lesson, person),
    }
  })

  routes.signedIn('POST', '/api/v3/lesson/add', call => {
    const { world, sockets, person, text, number, flag, request } = call
    const reservationId = number('reservationId')
    // This throws when the teacher may not open the lesson, so a refused request never reaches the
    // reservation.
    const { lesson, ended } = startLesson(world, person, {
      classroomId: number('classroomId') ?? 0,
      title: text('title'),
      cloneClassroomIds: ids(request.fields['CloneClassrooms']),
      reservationId,
      chapterId: number('chapterId'),
      sectionId: number('sectionId'),
      informal: flag('informal'),
      dynamicCode: flag('qrCodeState'),
    })
    if (reservationId !== undefined) {
      const reservation = findReservation(world, reservationId)
      holdReservation(reservation)
      const { meeting } = reservation
      // The started meeting takes over the code of the reserved one, so the code given out
      // beforehand still fits.
      if (meeting) startMeeting({ world, sockets, lesson }, meeting.host).code = meeting.code
    }
    // startLesson has already set the end time of these lessons; only their clients remain to be
    // told.
    for (const old of ended) announceEnd(sockets, old)
    enterLesson(call, lesson)
    return { lessonId: lesson.id }
  })

  routes.inLesson('POST', '/api/v3/lesson/end', ({ world, sockets, person, lesson }) => {
    if (!teaches(roleIn(world, lesson, person)))
      throw new ServiceError(refusal.notAllowed, '只有老师可以结束授课')
    // Ending a lesson twice succeeds quietly, without a second event or message.
    if (lesson.endedAt !== undefined) return
    endLesson(lesson)
    announceEnd(sockets, lesson)
  })

  // Lessons of older clients: the caller names the lesson, and the reply has fields of its own.
  routes.signedIn('POST', '/api/end_lesson', ({ world, sockets, person, text }) => {
    const lesson = world.lessons.get(text('LessonID'))
    if (!lesson || !teaches(roleIn(world, lesson, person))) {
      throw new ServiceError(refusal.notAllowed, '您没有权限结束该课堂')
    }
    // Stricter than the route above: another teacher of the class can't end the lesson, only the
    // one who opened it.
    if (lesson.openedBy !== person.id) {
      throw new ServiceError(refusal.notAllowed, '不是您开启的授课，不支持此操作')
    }
    endLesson(lesson)
    announceEnd(sockets, lesson)
  })
}
