/*
 * Runs refusals and remarks of the booking route, then books the same start again without extras
 * to see whether the first request was stored.
 */
import type { Reservation } from '@/shared/records/reservation'
import { expect, it } from 'vitest'
import { control, signedIn, useService } from '../../test-service'

useService()

const day = 24 * 3600_000
/**
 * 31 January next year is always ahead, and a day after the 28th brings the remark about months
 * that lack it.
 */
const startsAt = new Date(new Date().getFullYear() + 1, 0, 31, 9).getTime()
const series = { reservationLessonType: 1, reservationCycleType: 0, reservationEndType: 0 }

async function booking() {
  const lin = await signedIn('林晓燕')
  const list = await lin.get<{ reservationList: Reservation[] }>('/api/v3/reservation/lesson/list')
  const { courseId, classroomId } = list.data.reservationList[0]!
  const lesson = { courseId, classroomId, title: '习题课', reservationStartLessonTime: startsAt }
  return (fields: object) => lin.post('/api/v3/reservation/lesson/change', { ...lesson, ...fields })
}

it.each([
  [50079, false, { courseId: 1e9 }],
  [50016, false, { classroomId: 1e9 }],
  [50075, false, { reservationStartLessonTime: Date.now() - 1000 }],
  [50076, false, { ...series, reservationEndLessonTime: startsAt - day }],
  [50083, false, { ...series, reservationEndLessonTime: startsAt + 400 * day }],
  [50078, true, { ...series, reservationCycleType: 2, reservationEndType: 1 }],
  [50082, true, { meetingType: 1, meetingOpenId: 'open-1' }],
  [50093, true, { meetingType: 1, meetingOpenId: 'open-3' }],
])('answers %i; the time is taken afterwards: %s', async (code, isBooked, fields) => {
  const book = await booking()
  // Matters only to open-3: open-1 fails earlier, as an account not bound, and the other rows ask
  // for no meeting.
  await control('meeting-congestion', { on: true })
  expect(await book(fields)).toMatchObject({ code, data: isBooked ? { meetingCode: '' } : null })
  // A stored booking holds startsAt, so this gives 50077; after a refusal the time is free.
  expect(await book({})).toMatchObject({ code: isBooked ? 50077 : 0 })
})
