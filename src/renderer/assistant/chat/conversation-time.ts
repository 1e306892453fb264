/*
 * Labels a moment by its calendar day, not by hours elapsed: today needs the time alone, other
 * days need more.
 */
import { formatHourMinute } from '@/renderer/common/common-utils'
import { i18n } from '@/renderer/ui/i18n'
import { formatDate } from '@vueuse/core'

/** When a conversation began: only as much of the date as tells the day. */
export function formatConversationTime(created: string | number | undefined, now = new Date()): string {
  const date = new Date(created ?? NaN)
  const time = formatHourMinute(date)
  // Day 0 rolls back into the month before: from 1 January 2026 it gives 31 December 2025.
  const yesterday = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1)
  // A missing `created` makes an invalid date and ends here with an empty text.
  if (!time || date.toDateString() === now.toDateString()) return time
  if (date.toDateString() === yesterday.toDateString()) return `${i18n.t('AI.Yesterday')} ${time}`
  const [year = '', month = '', day = ''] = formatDate(date, 'YYYY MM DD').split(' ')
  const [hours = '', minutes = ''] = time.split(':')
  const key = date.getFullYear() === now.getFullYear() ? 'AI.DateTime' : 'AI.DateTime2'
  return i18n.t(key, { year, month, day, hours, minutes })
}
