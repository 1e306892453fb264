import { formatDate } from '@vueuse/core'
import { serviceNow } from './service-time'

/** A time of the service in local time, by a pattern such as "YYYY.MM.DD HH:mm:ss". Empty if there is none. */
export function formatTime(time: number | string | Date | null | undefined, pattern: string): string {
  const date = new Date(time || NaN)
  return Number.isNaN(date.getTime()) ? '' : formatDate(date, pattern)
}

const relativeFormats = {
  en: new Intl.RelativeTimeFormat('en'),
  zh_CN: new Intl.RelativeTimeFormat('zh-CN'),
}

/** How long ago a time of the service was, such as "5 minutes ago". */
export function getTimeago(time: number, locale: keyof typeof relativeFormats, now = serviceNow()): string {
  const minutes = Math.floor((now - time) / 60_000)
  const format = relativeFormats[locale]
  if (!(minutes >= 1)) return locale === 'en' ? 'just now' : '刚刚'
  if (minutes < 60) return format.format(-minutes, 'minute')
  const hours = Math.floor(minutes / 60)
  return hours < 24 ? format.format(-hours, 'hour') : format.format(-Math.floor(hours / 24), 'day')
}
