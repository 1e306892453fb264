import type { Id } from '../records/id'
import type {
  BookedReservation,
  MeetingDetail,
  Reservation,
  ReservationChange,
  ReservationDetail,
} from '../records/reservation'

export interface Endpoints {
  'GET /api/v3/reservation/lesson/list': { reply: { reservationList: Reservation[] } | null }
  'GET /api/v3/reservation/lesson/detail': {
    request: { reservationId: Id }
    reply: { reservationDetail: ReservationDetail } | null
  }
  /** `status` is 0 while the lesson is scheduled and 1 once it is cancelled. */
  'GET /api/v3/reservation/lesson/reserve-lesson-status': {
    request: { reservationId: Id }
    reply: { status: number } | null
  }
  /** The codes 50078, 50082 and 50093 also come with the reply: the lesson was booked. */
  'POST /api/v3/reservation/lesson/change': { request: ReservationChange; reply: BookedReservation | null }
  /** `meetingId` is the reservation's `meetingBindId`. */
  'GET /api/v3/lesson/meeting/tencent/meeting-detail': {
    request: { meetingId: string }
    reply: MeetingDetail | null
  }
  /** The next lesson, or with `cancelAll` the whole series. */
  'POST /api/v3/reservation/lesson/cancel': { request: { reservationId: Id; cancelAll: 0 | 1 } }
}
