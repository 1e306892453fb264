import type { Roles } from '../constants'
import type { Id } from './id'

/** What can be edited of a scheduled lesson or a series. Times are milliseconds since the epoch. */
export interface ReservationDetail {
  courseId: Id
  classroomId: Id
  title: string

  /** The first lesson. */
  reservationStartLessonTime: number
  /** 0 one lesson, 1 a series. */
  reservationLessonType: 0 | 1
  /** A series repeats every week, every two weeks or every month, */
  reservationCycleType: 0 | 1 | 2
  /** until a date (0) or for a number of lessons (1). */
  reservationEndType: 0 | 1
  reservationEndLessonTime: number
  reservationFrequency: number

  /** 1 with a Tencent Meeting. Its id is empty without one. */
  meetingType: 0 | 1
  meetingBindId: string
}

/** An entry of the list of scheduled lessons. */
export interface Reservation extends ReservationDetail {
  id: Id
  courseName: string
  classroomName: string
  /** The signed-in user's role in the classroom. */
  role: Roles
  /** The next lesson. */
  theUpcomingClassTime: number
  /** The signed-in user created it. */
  theCreator: boolean
  reservationUserName: string
  /** What the signed-in user may do with it. */
  opList: ('Edit' | 'Cancel')[]
  /** Completes the edition's short link to an invitation. */
  reservationCode: string

  /** Of its Tencent Meeting; empty without one. */
  meetingCode: string
  joinUrl: string
}

export const maxSeriesLessons = 50

/** A reservation's Tencent Meeting, as the teacher sets it up. */
export interface MeetingSettings {
  meetingOpenId: string
  meetingTopic: string
  meetingAutoCloudRecord: 'cloud' | 'none'
  meetingIdentityAuth: boolean
}

export interface MeetingDetail extends MeetingSettings {
  meetingBindId: string
  meetingCode: string
  meetingHostName: string
  joinUrl: string
}

/** Books a lesson, or changes the reservation with that id. The repeat fields count only for a series. */
export interface ReservationChange extends Partial<MeetingSettings> {
  /** 0 for a new one. */
  reservationId: number
  classroomId: Id
  courseId: Id
  classroomName: string
  courseName: string
  title: string
  reservationStartLessonTime: number
  reservationLessonType: 0 | 1
  /** As in `ReservationDetail`, or -1 if none was chosen. */
  reservationCycleType: number
  reservationEndType: number
  reservationFrequency: number
  reservationEndLessonTime: number
  /** Of the stored meeting that is to stay. Empty deletes it. */
  meetingBindId: string
  meetingType?: 1
}

export interface BookedReservation {
  reservationId: Id
  reservationCode: string
  reservationUserName: string
  meetingCode: string
  meetingHostName: string
  joinUrl: string
}
