/*
 * Checks the times lessonTimes yields for a single lesson and for weekly, fortnightly and monthly
 * series.
 */
import { expect, it } from 'vitest'
import { lessonTimes, type Reservation } from './reservations'

/**
 * Months count from 1 here; each time is 10:00 local.
 */
const day = (month: number, date: number) => new Date(2027, month - 1, date, 10).getTime()
const series = { series: true, cycle: 0, endsBy: 'count', count: 3, lastDay: 0 } as const

/**
 * The end day is given as its midnight, yet the lesson at 10:00 that day counts, because
 * lessonTimes stops only a day later.
 */
const cases: [string, Partial<Reservation>, number[]][] = [
  ['a single lesson', { startsAt: day(1, 31) }, [day(1, 31)]],
  ['every week, three times', { ...series, startsAt: day(1, 25) }, [day(1, 25), day(2, 1), day(2, 8)]],
  [
    'every two weeks until a day, that day included',
    { ...series, startsAt: day(1, 4), cycle: 1, endsBy: 'date', lastDay: new Date(2027, 1, 1).getTime() },
    [day(1, 4), day(1, 18), day(2, 1)],
  ],
  [
    'on the 31st, in the months that have one',
    { ...series, startsAt: day(1, 31), cycle: 2 },
    [day(1, 31), day(3, 31), day(5, 31)],
  ],
]
for (const [name, reservation, expected] of cases) {
  it(`plans ${name}`, () => {
    expect([...lessonTimes(reservation as Reservation)]).toEqual(expected)
  })
}
