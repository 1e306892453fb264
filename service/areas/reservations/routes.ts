/*
 * Registers the HTTP handlers for planned lessons: listing, detail, status, change and cancel for
 * a signed-in person, the data of an attached online meeting, and an open control route that
 * switches a congestion flag. The handlers read fields of the call, leave the work to the
 * reservation and booking functions and shape the reply. A reservation id that was not sent
 * becomes 0 before the lookup.
 */
import { refusal, ServiceError } from '../../core/errors'
import type { Router } from '../../core/router'
import { changeReservation, congestion } from './booking'
import {
  cancelReservation,
  comingReservations,
  findReservation,
  reservationDetail,
  reservationsOf,
} from './reservations'

export function reservationRoutes(routes: Router): void {
  routes.signedIn('GET', '/api/v3/reservation/lesson/list', ({ world, person }) => ({
    reservationList: comingReservations(world, person),
  }))

  routes.signedIn('GET', '/api/v3/reservation/lesson/detail', ({ world, number }) => ({
    reservationDetail: reservationDetail(world, findReservation(world, number('reservationId') ?? 0)),
  }))

  // Gives 0 only for a reservation that exists and is not cancelled. An unknown id yields
  // `undefined`, which is not `false`, so it gets 1 like a cancelled one.
  routes.signedIn('GET', '/api/v3/reservation/lesson/reserve-lesson-status', ({ world, number }) => ({
    status: reservationsOf(world).get(number('reservationId') ?? 0)?.cancelled === false ? 0 : 1,
  }))

  routes.signedIn('POST', '/api/v3/reservation/lesson/change', changeReservation)

  routes.signedIn('GET', '/api/v3/lesson/meeting/tencent/meeting-detail', ({ world, person, text }) => {
    // Because the creator has to match too, somebody else's meeting gets the same refusal as one
    // that does not exist.
    const meeting = [...reservationsOf(world).values()].find(
      ({ meeting, creatorId }) => meeting?.bindId === text('meetingId') && creatorId === person.id,
    )?.meeting
    if (!meeting) throw new ServiceError(refusal.notAllowed, '会议不存在')
    return {
      meetingBindId: meeting.bindId,
      meetingCode: meeting.code,
      joinUrl: meeting.joinUrl,
      meetingHostName: meeting.host.username,
      meetingOpenId: meeting.host.openId,
      meetingTopic: meeting.topic,
      meetingAutoCloudRecord: meeting.cloudRecord ? ('cloud' as const) : ('none' as const),
      meetingIdentityAuth: meeting.identityAuth,
    }
  })

  routes.open('POST', '/_control/meeting-congestion', ({ world, flag }) => {
    congestion(world).isOn = flag('on')
  })

  routes.signedIn('POST', '/api/v3/reservation/lesson/cancel', ({ world, person, number, flag }) => {
    cancelReservation(world, person, number('reservationId') ?? 0, flag('cancelAll'))
  })
}
