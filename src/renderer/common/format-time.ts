import { formatDate } from '@vueuse/core'

/** A time of the service in local time, by a pattern such as "YYYY.MM.DD HH:mm:ss". Empty if there is none. */
export function formatTime(time: number | string | null | undefined, pattern: string): string {
  const date = new Date(time || NaN)
  return Number.isNaN(date.getTime()) ? '' : formatDate(date, pattern)
}
