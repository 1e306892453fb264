import { randomInt } from 'node:crypto'
import { RollcallRange } from '@/shared/constants'
import { sameId } from '@/shared/records/id'
import type { MemberCall, Ops } from '../../core/ops'
import { perLesson } from '../../core/state'
import { addEvent } from '../timeline/timeline'
import { checkedInStudents, wholeClass } from './members'

/** The pick that the class screen has yet to confirm, and whether a shuffle has started since it was drawn. */
const rollcallOf = perLesson((): { pick?: ReturnType<typeof draw>; restarted?: boolean } => ({}))

/** Draws from the range that the presenting teacher has saved. Returns undefined if that is empty. */
function draw({ world, sockets, lesson, person }: MemberCall) {
  const { settings } = sockets.presenter(lesson.id)?.person ?? person
  const isWholeClass = settings['rollCallRangeState'] === RollcallRange.ALLSTUDENTS
  const students = (isWholeClass ? wholeClass : checkedInStudents)(world, lesson)
  if (students.length === 0) return undefined
  const { identityId: uid, name, avatar, schoolNumber: sid } = students[randomInt(students.length)]!
  return { uid, name, avatar, sid, dt: Date.now() }
}

export function rollcallOps(ops: Ops): void {
  for (const op of ['callwakeup', 'callstart'] as const) {
    ops.teacher(op, ({ sockets, lesson, message }) => sockets.push(lesson.id, message, { role: 'addin' }))
  }

  /** A slow class screen announces its start twice, so a pick that is on its way stays valid. */
  ops.presenter('callstarted', ({ lesson, relay }) => {
    rollcallOf(lesson).restarted = true
    relay()
  })

  /** Asking again before the pick is confirmed gives the same student. */
  ops.teacher('callpause', call => {
    const { sockets, lesson } = call
    const rollcall = rollcallOf(lesson)
    if (rollcall.restarted) delete rollcall.pick
    rollcall.restarted = false
    const pick = (rollcall.pick ??= draw(call))
    if (pick) sockets.push(lesson.id, { op: 'callpause', lessonid: lesson.id, ...pick }, { role: 'addin' })
  })

  /** The phones learn the pick only now, so that none is ahead of the class screen. */
  ops.presenter('callpaused', ({ lesson, message, relay }) => {
    const { pick } = rollcallOf(lesson)
    if (!pick || !sameId(pick.uid, message.uid)) return
    delete rollcallOf(lesson).pick
    const event = addEvent(lesson, 'RANDOM_PICK', pick.name, pick.sid ? ` ${pick.sid}` : '')
    relay({ op: 'callpaused', lessonid: lesson.id, ...pick, event })
  })
}
