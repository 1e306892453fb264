/*
 * Keeps a lesson's danmu and takes in new ones. A message passes every check before anything
 * changes, so a refused one reaches neither the lists nor the sockets.
 */
import type { ListedDanmu } from '@/shared/records/responses'
import { refusal, ServiceError } from '../../core/errors'
import type { LessonCall } from '../../core/router'
import { perLesson } from '../../core/state'

const maxLength = 50

export const danmuOf = perLesson(() => ({
  enabled: false,
  /** Oldest first. */
  sent: [] as ListedDanmu[],
  /** Those that count for the word cloud: the ones since it was last cleaned. */
  inCloud: [] as ListedDanmu[],
}))

export function sendDanmu({ world, sockets, lesson }: LessonCall, message: string, inCloud: boolean): void {
  const danmu = danmuOf(lesson)
  // This comes first, so a finished lesson is reported as over even if danmu are still enabled.
  if (lesson.endedAt) throw new ServiceError(refusal.lessonOver, '老师已经下课了')
  if (!danmu.enabled) throw new ServiceError(refusal.notAllowed, '老师暂未开放弹幕')
  // The length is in UTF-16 units, so most emoji count as two or more.
  if (!message || message.length > maxLength) throw new ServiceError(400, '弹幕应为1至50个字')
  const record = { id: world.newId(), message }
  danmu.sent.push(record)
  // Both lists hold the same record, so its id matches in either.
  if (inCloud) danmu.inCloud.push(record)
  sockets.push(lesson.id, { op: 'newdanmu', lessonid: lesson.id, danmuid: record.id, danmu: message })
}
