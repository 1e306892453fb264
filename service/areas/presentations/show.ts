/*
 * Runs the slide show of a lesson and remembers where it stands. Two positions are kept: the
 * presenter's current slide, which teachers follow, and the settled one, which students see.
 * Operations from the presenter update this state, write to the timeline and notify the members;
 * the hello data reads the same state for those who join later. Commands from teachers change
 * nothing here and are only passed on.
 */
import { teaches } from '@/shared/constants'
import type { Id } from '@/shared/records/id'
import type { TimelineEntry } from '@/shared/records/timeline'
import type { Member } from '../../core/lesson-sockets'
import type { MemberCall, Ops } from '../../core/ops'
import { perLesson } from '../../core/state'
import type { World } from '../../core/world'
import { roleIn, type Lesson } from '../lessons/lessons'
import { addEvent, addToTimeline, timelineOf } from '../timeline/timeline'

/**
 * A slide entry before it has its time, which depends on whether it goes into the timeline.
 */
type Position = Omit<TimelineEntry<'slide'>, 'dt'>

interface Show {
  /** The presentation shown last. */
  presentation?: Id
  /** The presenter's slide, while the show runs. */
  current?: { si: number; sid?: Id }
  /** The students' slide, while the show runs: the last one on which the teacher stayed. */
  settled?: { si: number; sid?: Id }
}

export const showOf = perLesson((): Show => ({}))

/**
 * The problems sent so far are read from the timeline, so there is no second list to keep in step.
 */
const sentProblems = (lesson: Lesson) =>
  timelineOf(lesson).flatMap(entry => (entry.type === 'problem' ? [entry.prob] : []))

/**
 * Goes by the person's role in the lesson, not by the kind of client. The member must have a
 * person.
 */
const isTeacher = (world: World, lesson: Lesson, { person }: Member) =>
  teaches(roleIn(world, lesson, person!))

export function showHello({ world, lesson, member }: MemberCall) {
  const { presentation, current, settled } = showOf(lesson)
  const slide = isTeacher(world, lesson, member) ? current : settled
  // Without a running show the slide fields are undefined, while `presentation` still names the
  // one shown last.
  return { presentation, slideindex: slide?.si, slideid: slide?.sid }
}

export function showOps(ops: Ops): void {
  ops.presenter('showpresentation', ({ lesson, message, broadcast }) => {
    const { presentation, title, slideindex: si, slideid: sid } = message
    // Both positions start on the same slide, so students who join before the first turn also find
    // one.
    Object.assign(showOf(lesson), {
      presentation,
      current: { si, sid },
      settled: { si, sid },
    })
    const event = addEvent(lesson, 'SHOW_PRESENTATION', title)
    broadcast({ ...message, event, timeline: [event] })
  })

  ops.presenter('showfinished', ({ lesson, message, relay }) => {
    // `presentation` is kept on purpose of the hello data; only the positions end with the show.
    Object.assign(showOf(lesson), { current: undefined, settled: undefined })
    relay({ ...message, event: addEvent(lesson, 'SHOW_FINISH', message.title) })
  })

  // Teachers' devices follow at once (`im`). Students get a slide only when the teacher has stayed on it.
  ops.presenter('slidenav', ({ world, sockets, lesson, message, broadcast }) => {
    const { presentation: pres, slideid: sid, to: si, step = -1, total = 0, im } = message
    const position: Position = { type: 'slide', pres, sid, si, step, total }
    const push = { op: 'slidenav', lessonid: lesson.id, unlockedproblem: sentProblems(lesson) } as const
    // `Object.assign` returns the lesson's own state object, so setting `show.settled` below
    // changes what is stored.
    const show = Object.assign(showOf(lesson), { presentation: pres, current: { si, sid } })
    if (im) {
      // A passing slide is not entered in the timeline, so it needs its time set here.
      const slide = { ...position, dt: Date.now() }
      sockets.push(lesson.id, { ...push, slide, im }, { only: member => isTeacher(world, lesson, member) })
    } else {
      // Turning from 1 over 2 to 3 with `im` leaves the students on 1. The message without `im`
      // for 3 moves them there and records it.
      show.settled = show.current
      broadcast({ ...push, slide: addToTimeline(lesson, position) })
    }
  })

  // Commands for the presenter, from a teacher's phone or from the presenter's own thumbnails.
  for (const op of ['tryshowpresentation', 'next', 'prev', 'navtoslide', 'endshow'] as const) {
    // The message goes on unchanged to the add-in, which also covers a command that the add-in
    // itself sent.
    ops.teacher(op, ({ sockets, lesson, message }) => sockets.push(lesson.id, message, { role: 'addin' }))
  }
  ops.relayFrom('teacher', 'videocontrol', 'tryzoomqrcode')
}
