/*
 * Fills a world with five reservations whose times are relative to `now`: three within about half
 * an hour, a weekly series and a lesson tomorrow. Classrooms and people are looked up by code and
 * name, and their ids are read at once, so both lookups have to find something.
 */
import type { World } from '../../core/world'
import { classroomByCode } from '../classrooms/seed'
import { personNamed } from '../people/seed'
import { accountsOf } from '../tencent-meeting/accounts'
import { reservationsOf, type Reservation } from './reservations'

const minute = 60_000
const week = 7 * 24 * 60 * minute

export function seedReservations(world: World, now: number): void {
  function add(
    classroomCode: string,
    title: string,
    creator: string,
    startsAt: number,
    rest: Partial<Reservation> = {},
  ) {
    const id = world.newId()
    // `rest` is spread last, so it overrides the defaults, which describe a single lesson without
    // a meeting.
    reservationsOf(world).set(id, {
      id,
      classroomId: classroomByCode(world, classroomCode).id,
      title,
      creatorId: personNamed(world, creator).id,
      code: `LM${id}`,
      startsAt,
      series: false,
      cycle: 0,
      endsBy: 'count',
      lastDay: 0,
      count: 1,
      done: new Set(),
      cancelled: false,
      ...rest,
    })
  }

  add('GSMA01', '第八讲 不定积分', '林晓燕', now + 3 * minute)
  add('XXDS01', '第六讲 特征值', '陈志远', now + 20 * minute)
  add('GSMA02', '第七讲 泰勒公式', '林晓燕', now + 31 * minute, {
    meeting: {
      bindId: `M${world.newId()}`,
      code: '482915073',
      joinUrl: `https://${world.host}/meeting/482915073`,
      host: accountsOf(world, personNamed(world, '林晓燕'))[0]!,
      topic: '泰勒公式',
      cloudRecord: true,
      identityAuth: true,
    },
  })
  // Ten o'clock in the time zone of the process; `setHours` returns milliseconds, not a Date.
  const tomorrowAtTen = new Date(now + 24 * 60 * minute).setHours(10, 0, 0, 0)
  // Starting a week before tomorrow puts the beginning in the past, so this series is already
  // under way.
  add('GSMA01', '每周答疑', '林晓燕', tomorrowAtTen - week, { series: true, count: 12 })
  add('AEWA01', 'Week 7: Sources and citations', 'Emma Clarke', tomorrowAtTen + 4 * 60 * minute)
}
