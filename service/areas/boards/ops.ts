/*
 * Turns the presenter's board messages into timeline entries and relays what was stored, so a live
 * viewer and someone who fetches the timeline later see the same data.
 */
import type { Ops } from '../../core/ops'
import { addToTimeline } from '../timeline/timeline'

/** The class gets each change of a board as the timeline's entry for it. */
export function boardOps(ops: Ops): void {
  ops.presenter('newboard', ({ lesson, message: { boardid, devwidth, devheight }, relay }) => {
    const board = addToTimeline(lesson, { type: 'board', action: 'new', boardid, devwidth, devheight })
    relay({ op: 'newboard', lessonid: lesson.id, board })
  })

  // The const assertion keeps the names as literal types instead of plain strings.
  for (const [op, action] of [
    ['boardnav', 'nav'],
    ['boardclear', 'clear'],
  ] as const) {
    ops.presenter(op, ({ lesson, message: { boardid }, relay }) =>
      relay({ op, lessonid: lesson.id, board: addToTimeline(lesson, { type: 'board', action, boardid }) }),
    )
  }

  ops.presenter('touchdata', ({ lesson, message, relay }) => {
    const { boardid, action, coords, color, duration, devwidth, devheight } = message
    // Fields are picked by name, so nothing else in the message reaches the timeline.
    const stroke = { boardid, action, coords, color, duration, devwidth, devheight }
    relay({ op: 'touchdata', lessonid: lesson.id, draw: addToTimeline(lesson, { type: 'draw', ...stroke }) })
  })
}
