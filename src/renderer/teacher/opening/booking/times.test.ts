/*
 * Checks the proposed start and the offered range around the ten-minute marks and shortly before
 * midnight.
 */
import { expect, it } from 'vitest'
import { getRoundTime, timeRange } from './times'

const at = (time: string, day = 15) => new Date(`2024-03-${day}T${time}`).getTime()

// 09:59:10 plus a minute is 10:00:10, whose minutes are a multiple of ten already, so 10:00 stays.
it.each([
  ['10:03:30', 15, '10:10', '10:10'],
  ['09:58:10', 15, '10:00', '10:00'],
  ['09:59:10', 15, '10:00', '10:00'],
  ['10:00:00', 15, '10:10', '10:10'],
  ['23:50:00', 16, '00:00', '23:55'],
])('at %s proposes the %ith at %s, and offers today from %s', (now, day, time, start) => {
  expect(getRoundTime(at(now))).toEqual({ day: at('00:00', day), time })
  expect(timeRange(at('00:00'), at(now))).toEqual({ start, end: '23:55' })
  expect(timeRange(at('00:00', 16), at(now))).toEqual({ start: '08:00', end: '20:00' })
})
