import type { Roles } from '../constants'
import type { Id } from './id'

/** A scheduled lesson or a series of them. Times are milliseconds since the epoch. */
export interface Reservation {
  id: Id
  courseId: Id
  courseName: string
  classroomId: Id
  classroomName: string
  title: string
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

  /** 1 with a Tencent Meeting. The texts are empty without one. */
  meetingType: 0 | 1
  meetingBindId: string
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
  /** As in `Reservation`, or -1 if none was chosen. */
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
