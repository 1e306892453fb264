import { sameId, type Id } from '@/shared/records/id'
import type { TimelineEntry } from '@/shared/records/timeline'
import type { MemberCall, Ops } from '../../core/ops'
import { perLesson } from '../../core/state'
import type { Lesson } from '../lessons/lessons'
import { addEvent, addToTimeline, timelineOf } from '../timeline/timeline'

type Position = Omit<TimelineEntry<'slide'>, 'dt'>

interface Show {
  /** The presentation shown last. */
  presentation?: Id
  /** The class's slide while the show runs. */
  current?: { si: number; sid?: Id }
  /** What the class was last told by "slidenav" in this show. */
  sent?: Position
}

export const showOf = perLesson((): Show => ({}))

const isSame = (one: Position | undefined, other: Position) =>
  sameId(one?.sid, other.sid) && one?.step === other.step

const sentProblems = (lesson: Lesson) =>
  timelineOf(lesson).flatMap(entry => (entry.type === 'problem' ? [entry.prob] : []))

export function showHello({ lesson }: MemberCall) {
  const { presentation, current } = showOf(lesson)
  return { presentation, slideindex: current?.si, slideid: current?.sid }
}

export function showOps(ops: Ops): void {
  ops.presenter('showpresentation', ({ lesson, message, broadcast }) => {
    const { presentation, title, slideindex, slideid } = message
    Object.assign(showOf(lesson), {
      presentation,
      current: { si: slideindex, sid: slideid },
      sent: undefined,
    })
    const event = addEvent(lesson, 'SHOW_PRESENTATION', title)
    broadcast({ ...message, event, timeline: timelineOf(lesson) })
  })

  ops.presenter('showfinished', ({ lesson, message, relay }) => {
    showOf(lesson).current = undefined
    relay({ ...message, event: addEvent(lesson, 'SHOW_FINISH', message.title) })
  })

  // The class follows at once. Only a slide on which the teacher stays goes into the timeline.
  ops.presenter('slidenav', ({ lesson, message, broadcast }) => {
    const { presentation: pres, slideid: sid, to: si, step = -1, total = 0, im } = message
    const position: Position = { type: 'slide', pres, sid, si, step, total }
    const recorded = timelineOf(lesson).findLast(entry => entry.type === 'slide')
    const slide =
      im || isSame(recorded, position) ? { ...position, dt: Date.now() } : addToTimeline(lesson, position)

    const show = showOf(lesson)
    if (isSame(show.sent, position)) return
    Object.assign(show, { presentation: pres, current: { si, sid }, sent: position })
    broadcast({ op: 'slidenav', lessonid: lesson.id, slide, unlockedproblem: sentProblems(lesson) })
  })

  // Commands for the presenter, from a teacher's phone or from the presenter's own thumbnails.
  for (const op of ['tryshowpresentation', 'next', 'prev', 'navtoslide', 'endshow'] as const) {
    ops.teacher(op, ({ sockets, lesson, message }) => sockets.push(lesson.id, message, { role: 'addin' }))
  }
  ops.relayFrom('teacher', 'videocontrol', 'tryzoomqrcode')
}
