import { Roles, teaches } from '@/shared/constants'
import type { ReservationDetail, Reservation as ReservationRecord } from '@/shared/records/reservation'
import type { MeetingAccount } from '@/shared/tencent-meeting'
import { refusal, ServiceError } from '../../core/errors'
import type { Person } from '../people/people'
import { perWorld } from '../../core/state'
import type { World } from '../../core/world'

const hour = 3600_000
const day = 24 * hour

/** A lesson planned ahead, or a series of them. */
export interface Reservation {
  id: number
  classroomId: number
  title: string
  creatorId: number
  /** Makes the invitation link. */
  code: string
  /** First lesson, milliseconds since the epoch. */
  startsAt: number
  series: boolean
  /** Period of a series: every week, every two weeks, every month. */
  cycle: 0 | 1 | 2
  /** A series ends on a date or after a number of lessons. */
  endsBy: 'date' | 'count'
  lastDay: number
  count: number
  /** Times of the lessons that were cancelled or held. */
  done: Set<number>
  cancelled: boolean
  meeting?: BookedMeeting
}

export interface BookedMeeting {
  bindId: string
  code: string
  joinUrl: string
  host: MeetingAccount
  topic: string
  cloudRecord: boolean
  identityAuth: boolean
}

export const reservationsOf = perWorld(() => new Map<number, Reservation>())

/** The times of all lessons of a reservation. */
export function* lessonTimes(reservation: Reservation): Generator<number> {
  const { startsAt, series, cycle, endsBy, lastDay, count } = reservation
  if (!series) return yield startsAt
  const first = new Date(startsAt)
  const lessons = endsBy === 'count' ? count : 500
  for (let n = 0, held = 0; held < lessons && n < 1000; n++) {
    const time = new Date(first)
    if (cycle === 2) time.setMonth(first.getMonth() + n)
    else time.setDate(first.getDate() + n * (cycle === 0 ? 7 : 14))
    if (cycle === 2 && time.getDate() !== first.getDate()) continue // no 31st in that month
    if (endsBy === 'date' && time.getTime() >= lastDay + day) return
    held++
    yield time.getTime()
  }
}

/** The next lesson. One that is late stays the next for two hours, so that it can still be started. */
export function nextTime(reservation: Reservation, now = Date.now()): number | undefined {
  if (reservation.cancelled) return undefined
  for (const time of lessonTimes(reservation)) {
    if (time > now - 2 * hour && !reservation.done.has(time)) return time
  }
  return undefined
}

/** Reservations of somebody's classrooms whose next lesson is within seven days, soonest first. */
export function comingReservations(world: World, person: Person) {
  const now = Date.now()
  return [...reservationsOf(world).values()]
    .filter(({ classroomId }) => world.classrooms.get(classroomId)!.members.has(person.id))
    .map(reservation => ({ reservation, time: nextTime(reservation, now) }))
    .filter((one): one is { reservation: Reservation; time: number } => {
      return one.time !== undefined && one.time < now + 7 * day
    })
    .sort((one, other) => one.time - other.time)
    .map(({ reservation }) => reservationRecord(world, reservation, person, now))
}

export function findReservation(world: World, id: number): Reservation {
  const reservation = reservationsOf(world).get(id)
  if (!reservation) throw new ServiceError(refusal.notAllowed, '您访问的资源不存在或您没有权限访问。')
  return reservation
}

/** Marks the reservation's next lesson as held. */
export function holdReservation(reservation: Reservation): void {
  const next = nextTime(reservation)
  if (next !== undefined) reservation.done.add(next)
}

/** Cancels the next lesson, or everything that is still to come. */
export function cancelReservation(world: World, person: Person, id: number, all: boolean): void {
  const reservation = findReservation(world, id)
  if (reservation.creatorId !== person.id) throw new ServiceError(refusal.notAllowed, '只有预约人可以取消')
  const next = nextTime(reservation)
  if (!all && reservation.series && next !== undefined) reservation.done.add(next)
  else reservation.cancelled = true
}

export const reservationDetail = (world: World, reservation: Reservation): ReservationDetail => ({
  courseId: world.classrooms.get(reservation.classroomId)!.courseId,
  classroomId: reservation.classroomId,
  title: reservation.title,
  reservationStartLessonTime: reservation.startsAt,
  reservationLessonType: reservation.series ? 1 : 0,
  reservationCycleType: reservation.cycle,
  reservationEndType: reservation.endsBy === 'date' ? 0 : 1,
  reservationEndLessonTime: reservation.endsBy === 'date' ? reservation.lastDay : 0,
  reservationFrequency: reservation.endsBy === 'count' ? reservation.count : 0,
  meetingType: reservation.meeting ? 1 : 0,
  meetingBindId: reservation.meeting?.bindId ?? '',
})

function reservationRecord(
  world: World,
  reservation: Reservation,
  person: Person,
  now: number,
): ReservationRecord {
  const classroom = world.classrooms.get(reservation.classroomId)!
  const course = world.courses.get(classroom.courseId)!
  const role = classroom.members.get(person.id) ?? Roles.STUDENT
  const mine = reservation.creatorId === person.id
  return {
    ...reservationDetail(world, reservation),
    id: reservation.id,
    courseName: course.name,
    classroomName: classroom.name,
    role,
    theUpcomingClassTime: nextTime(reservation, now) ?? reservation.startsAt,
    theCreator: mine,
    reservationUserName: world.people.get(reservation.creatorId)!.name,
    opList: mine && teaches(role) ? ['Edit', 'Cancel'] : [],
    reservationCode: reservation.code,
    meetingCode: reservation.meeting?.code ?? '',
    joinUrl: reservation.meeting?.joinUrl ?? '',
  }
}
