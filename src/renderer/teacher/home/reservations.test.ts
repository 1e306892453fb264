// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { formatFrequency, formatMeetingCode } from '../common/reservation-texts'
import { startPhase } from './use-start-reservation'

// Both limits belong to the nearer-named phase: exactly 30 minutes is still early, exactly 5 is
// already due. A start that has passed stays due.
it.each([
  [30 * 60_000, 'early'],
  [30 * 60_000 - 1, 'soon'],
  [5 * 60_000 + 1, 'soon'],
  [5 * 60_000, 'due'],
  [-60_000, 'due'],
])('a lesson %d ms ahead is %s', (ahead, phase) => {
  expect(startPhase(1_000_000 + ahead, 1_000_000)).toBe(phase)
})

/**
 * Months count from zero, so this is 5 January 2024, at ten o'clock local time.
 */
const fridayThe5th = new Date(2024, 0, 5, 10).getTime()
it.each([
  [0, '每周周五', 'Every Fri'],
  [1, '每两周周五', 'Biweekly on Fri'],
  [2, '每月5号', '5 of month'],
])('period %d is "%s" and "%s"', (cycle, chinese, english) => {
  expect(formatFrequency(cycle, fridayThe5th, 'zh_CN')).toBe(chinese)
  expect(formatFrequency(cycle, fridayThe5th, 'en')).toBe(english)
})

// Groups of three are counted from the right, so a tenth digit stands alone in front.
it.each([
  ['123456789', '123-456-789'],
  ['0482915073', '0-482-915-073'],
])('writes the meeting number %s as %s', (code, shown) => {
  expect(formatMeetingCode(code)).toBe(shown)
})
