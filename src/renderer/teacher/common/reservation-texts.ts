import { weekdayName } from '@/renderer/common/common-utils'
import type { Markup } from '@/renderer/ui/i18n'

/** How often a series takes place: every week (0), every two weeks (1) or every month (2). */
export function formatFrequency(cycle: number, time: number, lang: string): string {
  const english = lang === 'en'
  const date = new Date(time)
  const weekday = weekdayName(date.getDay(), english)
  if (cycle === 0) return english ? `Every ${weekday}` : `每周${weekday}`
  if (cycle === 1) return english ? `Biweekly on ${weekday}` : `每两周${weekday}`
  if (cycle === 2) return english ? `${date.getDate()} of month` : `每月${date.getDate()}号`
  return ''
}

/** "123-456-789", as people read it out. */
export const formatMeetingCode = (code: string): string => code.replace(/\B(?=(\d{3})+$)/g, '-')

export interface AppointmentInfo {
  /** Opened to invite students; otherwise a reservation has just been created or edited. */
  invite?: boolean
  isCreated?: boolean
  reservationId?: number | string
  reservationUserName: string
  courseName: string
  classroomName: string
  startDate: number | Date
  startTime: string
  /** Of a series. */
  repeatFrequencyText?: string
  /** Completes the invitation link. */
  reservationCode: string
  meetingCode?: string
  joinUrl?: string
  meetingHostName?: string
  /** The lesson was booked but its meeting was not, for one of the reasons below. */
  meetingError?: boolean
  meetingErrLimitMsg?: Markup
  meetingErrMsg?: string
}
