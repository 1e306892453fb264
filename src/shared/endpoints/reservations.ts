import type { Id } from '../records/id'
import type { Reservation } from '../records/reservation'

export interface Endpoints {
  'GET /api/v3/reservation/lesson/list': { reply: { reservationList: Reservation[] } | null }
  'GET /api/v3/reservation/lesson/detail': {
    request: { reservationId: Id }
    reply: { reservationDetail: Reservation } | null
  }
  /** `status` is 0 while the lesson is scheduled and 1 once it is cancelled. */
  'GET /api/v3/reservation/lesson/reserve-lesson-status': {
    request: { reservationId: Id }
    reply: { status: number } | null
  }
  /** The next lesson, or with `cancelAll` the whole series. */
  'POST /api/v3/reservation/lesson/cancel': { request: { reservationId: Id; cancelAll: 0 | 1 } }
}
