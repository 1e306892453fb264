import type { PlainKey } from '@/renderer/ui/i18n'

/** The state of the send button of a choice or a blank problem. */
export const CanSubmit = { nothing: 0, ready: 1, sending: 2, sent: 3, lessonEnded: 4 } as const
export type CanSubmit = (typeof CanSubmit)[keyof typeof CanSubmit]

const texts: Record<number, PlainKey> = {
  [CanSubmit.sending]: 'student.besending',
  [CanSubmit.sent]: 'student.sendsuccess',
  [CanSubmit.lessonEnded]: 'student.lessonend',
}

export const submitText = (canSubmit: number): PlainKey => texts[canSubmit] ?? 'student.submitansw'

export const looksReady = (canSubmit: number) =>
  canSubmit === CanSubmit.ready || canSubmit === CanSubmit.sending
