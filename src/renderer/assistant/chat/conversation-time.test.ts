/*
 * Passes a fixed `now`, so the expected texts hold on whatever day the tests run.
 */
import { expect, it } from 'vitest'
import { formatConversationTime } from './conversation-time'

/**
 * Without an offset it is read as local time, like the `created` strings.
 */
const now = new Date('2026-01-01T12:00')

it.each([
  ['2026-01-01T09:05', '09:05'],
  ['2025-12-31T09:05', '昨天 09:05'],
  ['2025-12-30T23:59', '2025年12月30日 23:59'],
  [undefined, ''],
])('a conversation of %s began at "%s"', (created, text) => {
  expect(formatConversationTime(created, now)).toBe(text)
})

it('leaves out the current year', () => {
  expect(formatConversationTime('2026-03-07T09:05', new Date('2026-12-01'))).toBe('03月07日 09:05')
})
