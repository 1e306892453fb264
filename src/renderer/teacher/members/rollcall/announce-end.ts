import type { LessonSession } from '@/renderer/features/lesson/lesson-session'

/** The `msgid`s of this client's own announcements. */
const announced = new Set<number>()

/** Phones show the roll call until they hear of its end. */
export function announceEnd(send: LessonSession['send']): void {
  const msgid = Date.now()
  announced.add(msgid)
  send('closemask', { type: 'call', msgid })
}

/** The service sends an announcement back. By then the next roll call can be open. */
export const isOwnAnnouncement = (msgid = 0): boolean => announced.has(msgid)
