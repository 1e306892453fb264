/*
 * Handles the socket messages that switch danmu on and off or show one on the presenter's screen.
 */
import type { Ops } from '../../core/ops'
import { addEvent } from '../timeline/timeline'
import { danmuOf } from './danmu'

/** The presenter changes nothing until its own message comes back. */
export function danmuOps(ops: Ops): void {
  ops.presenter('turnondanmu', ({ lesson, message, broadcast }) => {
    // The state is set before the broadcast, so a student who reacts at once is not refused.
    danmuOf(lesson).enabled = true
    broadcast({ ...message, event: addEvent(lesson, 'DANMU_ON') })
  })

  ops.presenter('turnoffdanmu', ({ lesson, message, broadcast }) => {
    danmuOf(lesson).enabled = false
    broadcast({ ...message, event: addEvent(lesson, 'DANMU_OFF') })
  })

  // Changes no state, and goes to the add-in's sockets alone.
  ops.teacher('showdanmu', ({ sockets, lesson, message }) =>
    sockets.push(lesson.id, message, { role: 'addin' }),
  )
}
