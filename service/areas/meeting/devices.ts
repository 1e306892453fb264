import { teaches } from '@/shared/constants'
import type { Ops } from '../../core/ops'
import { roleIn } from '../lessons/lessons'
import { participantsOf } from './routes'

export function deviceOps(ops: Ops): void {
  /** Everybody switches their own devices. A teacher may also switch those of others off, but never on. */
  ops.anyone('controldevice', ({ world, lesson, person, message, answer, broadcast }) => {
    const { type, value } = message
    if (type !== 'audio' && type !== 'video') return
    const mutesOthers = !value && teaches(roleIn(world, lesson, person))
    const participants = participantsOf(lesson)
    const students = [message.uid]
      .flat()
      .map(Number)
      .filter(uid => participants.has(uid) && (mutesOthers || uid === person.identityId))
    for (const uid of students) {
      participants.get(uid)![type] = Boolean(value)
      broadcast({ op: 'changedevice', lessonid: lesson.id, uid, type, value: Boolean(value) })
    }
    answer({ op: 'controldevice', lessonid: lesson.id, students })
  })

  ops.teacher('openaudio', ({ sockets, lesson, message }) =>
    sockets.push(lesson.id, message, { identityId: Number(message.user_id) }),
  )
}
