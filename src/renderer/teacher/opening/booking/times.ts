import { formatHourMinute } from '@/renderer/common/common-utils'
import { serviceNow } from '@/renderer/common/service-time'
import { maxSeriesLessons } from '@/shared/records/reservation'

/** Local midnight. */
export const dayOf = (time: number): number => new Date(time).setHours(0, 0, 0, 0)

/** The proposed start: the next full ten minutes that are at least a minute away. Late at night that is tomorrow. */
export function getRoundTime(now = serviceNow()): { day: number; time: string } {
  const start = new Date(now + 60_000)
  start.setMinutes(Math.ceil(start.getMinutes() / 10) * 10)
  return { day: dayOf(start.getTime()), time: formatHourMinute(start) }
}

/** The first and last time that the selector offers for a day. */
export function timeRange(day: number, now = serviceNow()): { start: string; end: string } {
  if (dayOf(day) !== dayOf(now)) return { start: '08:00', end: '20:00' }
  const proposal = getRoundTime(now)
  return { start: proposal.day === dayOf(now) ? proposal.time : '23:55', end: '23:55' }
}

export function startTimestamp(day: number, time: string): number {
  const [hours = 0, minutes = 0] = time.split(':').map(Number)
  return new Date(day).setHours(hours, minutes, 0, 0)
}

export const limitCount = (count: number): number =>
  Math.min(Math.max(Math.trunc(count) || 0, 2), maxSeriesLessons)
