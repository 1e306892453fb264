import { i18n } from '@/renderer/ui/i18n'

/** The limits on offer, in seconds; -1 is no limit. */
export const objectiveTime = [-1, 30, 45, 60, 120, 300, 600, 900]
export const subjectiveTime = [-1, 60, 120, 300, 600, 900, 1200, 1800]

/** A limit as its card shows it. No limit has no figure. */
export function describeLimit(limit: number): { figure?: number; unit: string } {
  if (limit === -1) return { unit: i18n.t('index.notimelimit') }
  return limit < 60
    ? { figure: limit, unit: i18n.t('index.seconds') }
    : { figure: limit / 60, unit: i18n.t('index.minutes') }
}

/** What was typed into a field of the custom limit, as a whole number from 0 to `max`. */
export const typedNumber = (text: string, max: number) =>
  Math.min(Math.max(Math.round(Number(text)) || 0, 0), max)

export const stepMinutes = (minutes: number, direction: 1 | -1) =>
  Math.min(Math.max(minutes + direction, 0), 99)

/** Steps by five, and wraps around. */
export function stepSeconds(seconds: number, direction: 1 | -1): number {
  if (direction === 1) return seconds >= 55 ? 0 : seconds + 5
  return seconds === 0 ? 55 : Math.max(seconds - 5, 0)
}
