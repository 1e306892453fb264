/*
 * Books a lesson or series, or changes one. The request is turned into a whole new Reservation,
 * which replaces the stored one only after the classroom and time checks have passed; these throw,
 * so a refused change leaves the old booking as it was. The meeting comes last, on the reservation
 * already stored, so its failure does not undo the booking. Such remarks are thrown too, with the
 * booking's data attached, so callers cannot take every error for a refusal.
 */
import { teaches } from '@/shared/constants'
import { maxSeriesLessons, type BookedReservation } from '@/shared/records/reservation'
import { refusal, ServiceError } from '../../core/errors'
import type { SignedInCall } from '../../core/router'
import { perWorld } from '../../core/state'
import { accountsOf } from '../tencent-meeting/accounts'
import { findReservation, lessonTimes, reservationsOf, type Reservation } from './reservations'

/** While `isOn`, the meeting provider takes no bookings. */
export const congestion = perWorld(() => ({ isOn: false }))

/** Creates or changes a reservation. Some codes other than 0 mean that it was booked, with a remark. */
export function changeReservation(call: SignedInCall): BookedReservation {
  const { world, person } = call
  const id = call.number('reservationId')
  const before = id ? findReservation(world, id) : undefined
  // A cancelled reservation cannot be brought back by editing it.
  if (before && (before.creatorId !== person.id || before.cancelled)) {
    throw new ServiceError(refusal.notAllowed, '只有预约人可以修改')
  }
  const reservation = readReservation(call, before)
  checkClassroom(call)
  checkTimes(call, reservation, before)
  reservationsOf(world).set(reservation.id, reservation)

  // Only one remark is sent, and a failed meeting goes before skipped months.
  const remark = bookMeeting(call, reservation, before) ?? skippedMonths(reservation)
  const data = {
    reservationId: reservation.id,
    reservationCode: reservation.code,
    reservationUserName: person.name,
    meetingCode: reservation.meeting?.code ?? '',
    meetingHostName: reservation.meeting?.host.username ?? '',
    joinUrl: reservation.meeting?.joinUrl ?? '',
  }
  if (remark) throw new ServiceError(remark.code, remark.msg, { data })
  return data
}

function readReservation({ world, person, text, number }: SignedInCall, before?: Reservation): Reservation {
  const id = before?.id ?? world.newId()
  const cycle = number('reservationCycleType')
  // The done set is carried over, so lessons already held or cancelled stay so when the times
  // still match. The meeting is left out for bookMeeting to fill in.
  return {
    id,
    code: `LM${id}`,
    creatorId: person.id,
    classroomId: number('classroomId') ?? 0,
    title: text('title'),
    startsAt: number('reservationStartLessonTime') ?? 0,
    series: number('reservationLessonType') === 1,
    cycle: cycle === 1 || cycle === 2 ? cycle : 0,
    endsBy: number('reservationEndType') === 0 ? 'date' : 'count',
    lastDay: number('reservationEndLessonTime') ?? 0,
    count: number('reservationFrequency') ?? 2,
    done: before?.done ?? new Set(),
    cancelled: false,
  }
}

function checkClassroom({ world, person, number }: SignedInCall): void {
  const course = world.courses.get(number('courseId') ?? 0)
  if (!course) throw new ServiceError(50079, '找不到该课程')
  const classroom = world.classrooms.get(number('classroomId') ?? 0)
  const role = classroom?.members.get(person.id)
  // An unknown classroom, one of another course and one the person does not teach get the same
  // answer.
  if (classroom?.courseId !== course.id || role === undefined || !teaches(role)) {
    throw new ServiceError(refusal.unknownClassroom, '找不到该班级')
  }
  if (classroom.permittedLessons === 0) throw new ServiceError(refusal.usedUp, '超大班授课权限已用完')
}

function checkTimes({ world, person }: SignedInCall, reservation: Reservation, before?: Reservation): void {
  const { id, startsAt, series, endsBy, lastDay } = reservation
  // A series that has begun can still be changed.
  if (startsAt < Date.now() && startsAt !== before?.startsAt) {
    throw new ServiceError(50075, '开始时间不能早于当前时间')
  }
  if (series && endsBy === 'date' && lastDay <= startsAt) {
    throw new ServiceError(50076, '结束时间不能早于开始时间')
  }
  // lessonTimes stops by itself, after 500 lessons at most for a series that ends on a date, so a
  // far date cannot loop on here.
  const times = new Set(lessonTimes(reservation))
  if (times.size > maxSeriesLessons) throw new ServiceError(50083, '重复次数过多')
  // Only equal start times collide: lessons at 9:00 and 9:30 are both accepted. The reservation's
  // own old times are left out, and a time in another's done set is free again.
  const isTaken = [...reservationsOf(world).values()]
    .filter(other => other.id !== id && other.creatorId === person.id && !other.cancelled)
    .some(other => [...lessonTimes(other)].some(time => times.has(time) && !other.done.has(time)))
  if (isTaken) throw new ServiceError(50077, '当前时间已有预定课堂')
}

/** Returns why the meeting could not be booked. A request without a meeting deletes the stored one. */
function bookMeeting(call: SignedInCall, reservation: Reservation, before?: Reservation) {
  const { world, person, text, number, flag } = call
  if (number('meetingType') !== 1) return undefined
  const settings = {
    topic: text('meetingTopic'),
    cloudRecord: text('meetingAutoCloudRecord') === 'cloud',
    identityAuth: flag('meetingIdentityAuth'),
  }
  // The same meeting keeps its code, link and host; only the settings change.
  if (before?.meeting?.bindId === text('meetingBindId')) {
    reservation.meeting = { ...before.meeting, ...settings }
    return undefined
  }
  const host = accountsOf(world, person).find(({ openId }) => openId === text('meetingOpenId'))
  if (!host) return { code: 50082, msg: '该腾讯会议账号未绑定' }
  if (congestion(world).isOn) return { code: 50093, msg: '腾讯会议当前用户拥挤' }
  const id = world.newId()
  // The remainder keeps the code at nine digits: id 1234 gives 500001234, and the sum stays below
  // 600000000.
  const code = String(500_000_000 + (id % 100_000_000))
  const joinUrl = `https://${world.host}/meeting/${code}`
  reservation.meeting = { bindId: `M${id}`, code, joinUrl, host, ...settings }
  return undefined
}

function skippedMonths({ series, cycle, startsAt }: Reservation) {
  const day = new Date(startsAt).getDate()
  // Every month has 28 days, so only a start on the 29th to 31st can miss one.
  return series && cycle === 2 && day > 28
    ? { code: 50078, msg: `没有${day}号的月份将不安排课堂` }
    : undefined
}
