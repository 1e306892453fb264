/*
 * Takes emoji reactions from phones, counts them and pushes each new count to the lesson's `addin`
 * sockets. The route checks the number, and `addReaction` decides whether reactions are open and
 * counts for the current slide.
 */
import { badRequest, refusal, ServiceError } from '../../core/errors'
import type { LessonSockets } from '../../core/lesson-sockets'
import type { Router } from '../../core/router'
import { perLesson } from '../../core/state'
import type { Lesson } from '../lessons/lessons'
import { showOf } from '../presentations/show'

/** By slide and emoji. */
const countsOf = perLesson(() => new Map<string, number>())

/** A reaction belongs to the slide on screen. The presenter's setting turns reactions off for the lesson. */
export function addReaction(sockets: LessonSockets, lesson: Lesson, emoji: number): number {
  const slideid = showOf(lesson).current?.sid
  // Only a stored 0 turns reactions off. Without a presenter or without the setting, they go
  // through.
  if (!slideid || sockets.presenter(lesson.id)?.person?.settings['show_emoji'] === 0) {
    throw new ServiceError(refusal.notAllowed, '现在不能发送表情')
  }
  // Emoji 2 on slide 7 counts under `7 2`, apart from the same emoji on another slide.
  const key = `${slideid} ${emoji}`
  const count = (countsOf(lesson).get(key) ?? 0) + 1
  countsOf(lesson).set(key, count)
  sockets.push(lesson.id, { op: 'emoji', lessonid: lesson.id, slideid, emoji, count }, { role: 'addin' })
  return count
}

export function emojiRoutes(routes: Router): void {
  routes.inLesson('POST', '/phone/calls/emoji', ({ sockets, lesson, number }) => {
    // A missing number becomes -1, which the range check refuses.
    const emoji = number('emoji') ?? -1
    if (!Number.isInteger(emoji) || emoji < 0 || emoji > 5) throw badRequest('emoji must be 0 to 5')
    return { count: addReaction(sockets, lesson, emoji) }
  })
}
