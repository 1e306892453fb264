/*
 * Gives the tests a checked-in student whose messages are sent one after another, each awaited, so
 * they arrive in the order given.
 */
import type { School } from '../support/school'

/** A student who sends danmu and posts. */
export async function speaker(school: School, inviteCode: string) {
  const { phone } = await school.checkIn('Priya Nair', inviteCode)
  return {
    phone,
    async danmu(...messages: string[]) {
      for (const message of messages)
        await phone.post('/api/v3/lesson/danmu/send', { message, wordCloud: true })
    },
    async post(...contents: string[]) {
      for (const content of contents) await phone.post('/api/v3/lesson/tougao/add', { content, picture: '' })
    },
  }
}

/**
 * Both ends are included: numbered(11, 13) gives "No. 11", "No. 12" and "No. 13".
 */
export const numbered = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, n) => `No. ${from + n}`)
