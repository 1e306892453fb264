/*
 * Keeps at most one running meeting per lesson and tells the lesson's sockets when it starts or
 * ends. The stored state changes before the push, and the pushed message carries the event that
 * was just added to the timeline.
 */
import type { MeetingAccount } from '@/shared/tencent-meeting'
import { ServiceError } from '../../core/errors'
import type { LessonCall } from '../../core/router'
import { perLesson } from '../../core/state'
import { addEvent } from '../timeline/timeline'

export interface TencentMeeting {
  meetingId: string
  /** The nine digits with which people join. */
  code: string
  /** The invitation link. */
  url: string
  host: MeetingAccount
}

export const meetingOf = perLesson((): { running?: TencentMeeting } => ({}))

type InLesson = Pick<LessonCall, 'world' | 'sockets' | 'lesson'>

export function startMeeting({ world, sockets, lesson }: InLesson, host: MeetingAccount): TencentMeeting {
  if (lesson.endedAt) throw new ServiceError(400, '已经下课')
  if (meetingOf(lesson).running) throw new ServiceError(400, '会议已经开启')
  const id = world.newId()
  // Carries the lesson's id, not the meeting's, because the running meeting is looked up by
  // lesson.
  const url = `https://${world.host}/authorize/invitation?id=${lesson.id}`
  // The remainder keeps the code at nine digits, from 600000000 to 699999999: id 12 gives
  // 600000012.
  const meeting = { meetingId: String(id), code: String(600_000_000 + (id % 100_000_000)), url, host }
  meetingOf(lesson).running = meeting
  sockets.push(lesson.id, {
    op: 'starttencentinteractive',
    url,
    event: addEvent(lesson, 'TencentInteractive_ON'),
  })
  return meeting
}

export function endMeeting({ sockets, lesson }: InLesson): void {
  // A repeated end returns here, so no second event reaches the timeline or the sockets.
  if (!meetingOf(lesson).running) return
  meetingOf(lesson).running = undefined
  sockets.push(lesson.id, { op: 'endtencentinteractive', event: addEvent(lesson, 'TencentInteractive_OFF') })
}
