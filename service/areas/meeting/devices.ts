import { teaches } from '@/shared/constants'
import type { Ops } from '../../core/ops'
import { roleIn } from '../lessons/lessons'
import { interactiveOf, participantsOf, setDevice } from './meeting'

export function deviceOps(ops: Ops): void {
  /** Everybody switches their own devices. A teacher may also switch those of others off, but never on. */
  ops.anyone('controldevice', call => {
    const { world, sockets, lesson, person, message, answer } = call
    const { type } = message
    if (type !== 'audio' && type !== 'video') return
    const value = Boolean(message.value)
    const mutesOthers = !value && teaches(roleIn(world, lesson, person))
    // Muting everybody names the teacher too, who is spared.
    const students = [message.uid]
      .flat()
      .map(Number)
      .filter(uid => participantsOf(lesson).has(uid) && mutesOthers !== (uid === person.identityId))
    for (const uid of students) {
      setDevice(call, uid, type, value)
      if (mutesOthers) sockets.push(lesson.id, { op: 'controldevice', uid, type, value }, { identityId: uid })
    }
    answer({ op: 'controldevice', lessonid: lesson.id, students })
  })

  ops.teacher('openaudio', ({ sockets, lesson, message }) =>
    sockets.push(lesson.id, message, { identityId: Number(message.user_id) }),
  )

  /** Whoever may share may also stop the running share to make room. */
  ops.anyone('alertothershared', ({ world, sockets, lesson, person }) => {
    const { share, fssState } = interactiveOf(lesson).running ?? {}
    if (!share || !(teaches(roleIn(world, lesson, person)) || fssState === 2)) return
    const to = { identityId: Number(share.identityId) }
    sockets.push(lesson.id, { op: 'alertothershared', replace_user: person.name }, to)
  })
}
