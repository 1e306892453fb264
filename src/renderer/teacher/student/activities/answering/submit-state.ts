import type { PlainKey } from '@/renderer/ui/i18n'

/** The state of the button that sends an answer or a post. */
export const SendStatus = { empty: 0, ready: 2, sending: 3, sent: 4, closed: 5 } as const
export type SendStatus = (typeof SendStatus)[keyof typeof SendStatus]

const texts: Record<number, PlainKey> = {
  [SendStatus.sending]: 'student.besending',
  [SendStatus.sent]: 'student.sendsuccess',
  [SendStatus.closed]: 'student.lessonend',
}

export const submitText = (status: SendStatus): PlainKey => texts[status] ?? 'student.submitansw'

export const looksReady = (status: SendStatus) => status === SendStatus.ready || status === SendStatus.sending
