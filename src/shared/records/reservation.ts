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
