import type { Router } from '../../core/router'
import {
  cancelReservation,
  comingReservations,
  findReservation,
  reservationRecord,
  reservationsOf,
} from './reservations'

export function reservationRoutes(routes: Router): void {
  routes.signedIn('GET', '/api/v3/reservation/lesson/list', ({ world, person }) => ({
    reservationList: comingReservations(world, person),
  }))

  routes.signedIn('GET', '/api/v3/reservation/lesson/detail', ({ world, person, number }) => ({
    reservationDetail: reservationRecord(world, findReservation(world, number('reservationId') ?? 0), person),
  }))

  routes.signedIn('GET', '/api/v3/reservation/lesson/reserve-lesson-status', ({ world, number }) => ({
    status: reservationsOf(world).get(number('reservationId') ?? 0)?.cancelled === false ? 0 : 1,
  }))

  routes.signedIn('POST', '/api/v3/reservation/lesson/cancel', ({ world, person, number, flag }) => {
    cancelReservation(world, person, number('reservationId') ?? 0, flag('cancelAll'))
  })
}
