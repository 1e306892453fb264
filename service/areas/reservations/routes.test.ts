/*
 * Follows reservations through the HTTP routes, from the list of coming lessons to starting or
 * cancelling them. No reservation is made here: the tests count on those the service begins with
 * for one teacher, including one three minutes away and a series.
 */
import { describe, expect, it } from 'vitest'
import type { Caller } from '../../caller'
import { signedIn, useService } from '../../test-service'

useService()

describe('scheduled lessons', () => {
  interface Reservation {
    id: number
    classroomId: number
    title: string
    theUpcomingClassTime: number
    reservationLessonType: number
  }
  const coming = async (caller: Caller) =>
    (await caller.get<{ reservationList: Reservation[] }>('/api/v3/reservation/lesson/list')).data
      .reservationList

  it('come soonest first, three, twenty and thirty-one minutes from the start', async () => {
    const list = await coming(await signedIn('林晓燕'))
    // Rounding absorbs the moments between seeding and reading.
    const minutes = list.map(one => Math.round((one.theUpcomingClassTime - Date.now()) / 60_000))
    expect(minutes.slice(0, 3)).toEqual([3, 20, 31])
    expect(minutes).toEqual(minutes.toSorted((one, other) => one - other))
  })

  it('become a lesson, which the bearer then names', async () => {
    const lin = await signedIn('林晓燕')
    const [next] = await coming(lin)
    const { classroomId, title, id: reservationId } = next!
    const started = await lin.post('/api/v3/lesson/add', { classroomId, title, reservationId })
    const read = await lin.get('/api/v3/lesson/basic-info')
    expect(read.data).toMatchObject({ lessonId: started.data['lessonId'], title, reservationType: 1 })
    // The list needs a next lesson within seven days that is not done, and this reservation no
    // longer has one.
    expect((await coming(lin)).map(({ id }) => id)).not.toContain(reservationId)
  })

  it('can be cancelled one by one or as a series', async () => {
    const lin = await signedIn('林晓燕')
    // Only a series tells the two ways apart: for a single lesson, cancelAll 0 cancels the whole
    // reservation as well.
    const series = (await coming(lin)).find(one => one.reservationLessonType === 1)!
    const cancel = (cancelAll: number) =>
      lin.post('/api/v3/reservation/lesson/cancel', { reservationId: series.id, cancelAll })
    const status = async () =>
      (await lin.get(`/api/v3/reservation/lesson/reserve-lesson-status?reservationId=${series.id}`)).data[
        'status'
      ]
    await cancel(0)
    // The next one is more than a week away.
    expect((await coming(lin)).map(({ id }) => id)).not.toContain(series.id)
    // Only the next lesson's time went into the done set; the series itself is not cancelled.
    expect(await status()).toBe(0)
    await cancel(1)
    expect(await status()).toBe(1)
  })
})
