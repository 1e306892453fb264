/*
 * Shares a problem's analysis with a lesson, using the timeline as the record of what was sent.
 * The sendremark message adds the entry, and the GET route gives out the problem only once that
 * entry exists.
 */
import { sameId, type Id } from '@/shared/records/id'
import type { Area } from '../../core/area'
import type { Lesson } from '../lessons/lessons'
import { findSlide, invalid } from '../presentations/presentations'
import { addToTimeline, timelineOf } from '../timeline/timeline'

export const sharedRemark = (lesson: Lesson, problemId: Id) =>
  timelineOf(lesson)
    .filter(entry => entry.type === 'remark')
    .find(({ prob }) => sameId(prob, problemId))

/** A problem's answer analysis: shown on the class screen, and sent to the class. */
export const analysis: Area = {
  routes(routes) {
    routes.inLesson('GET', '/phone/calls/analysis', ({ lesson, text }) => {
      const found = sharedRemark(lesson, text('prob')) && findSlide(lesson, text('prob'))
      if (!found) throw invalid('老师没有发送解析')
      return { si: found.si, problem: found.slide.problem }
    })
  },
  ops(ops) {
    ops.relayFrom('teacher', 'showproblemremark')

    ops.teacher('sendremark', ({ lesson, message: { prob }, answer, broadcast }) => {
      // An unknown slide, or one without a problem, is ignored without a reply.
      if (!findSlide(lesson, prob)?.slide.problem) return
      const shared = sharedRemark(lesson, prob)
      const remark = shared ?? addToTimeline(lesson, { type: 'remark', prob })
      // A second request adds no entry and isn't broadcast; it is answered with the remark already
      // stored.
      const send = shared ? answer : broadcast
      send({ op: 'problemremark', lessonid: lesson.id, remark })
    })
  },
}
