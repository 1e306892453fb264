/*
 * Sends students the lesson's history with their hello, and answers later requests for it.
 */
import type { Area } from '../../core/area'
import { timelineOf } from './timeline'

export const timeline: Area = {
  // Other roles get no timeline here and have to ask with fetchtimeline.
  hello: ({ member, lesson }) => (member.role === 'student' ? { timeline: timelineOf(lesson) } : {}),
  ops(ops) {
    ops.anyone('fetchtimeline', ({ lesson, message: { msgid }, answer }) =>
      answer({ op: 'fetchtimeline', lessonid: lesson.id, msgid, timeline: timelineOf(lesson) }),
    )
  },
}
