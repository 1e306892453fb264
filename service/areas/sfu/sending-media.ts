/*
 * Mirrors a simulated student's meeting state to the media service. Events about the student's own
 * joining, devices and leaving become posts, sent one at a time in the order they occurred.
 */
import { sameId } from '@/shared/records/id'
import type { Behaviour } from '../simulated-class/student'

/** A simulated student who is in the meeting sends whatever the service says is switched on. */
export const sendingMedia: Behaviour = student => {
  const { identityId, name, avatar } = student.person
  let isIn = false
  let queue: Promise<unknown> = Promise.resolve()

  function post(fields: object): Promise<unknown> {
    const body = { lessonId: student.lessonId, identityId, name, avatar, ...fields }
    const send = () => student.phone.post('/_control/sfu/member', body)
    // Passing `send` twice lets the next post go out even if the previous one failed.
    return (queue = queue.then(send, send))
  }

  function leave(): void {
    // The service may be stopping.
    if (isIn) post({ leaves: true }).catch(() => {})
    // Several events can end a stay; this makes only the first of them post.
    isIn = false
  }

  student.on('userjoin', ({ uid, audio, video }) => {
    if (!sameId(uid, identityId)) return
    isIn = true
    return post({ audio, video })
  })
  student.on(
    'changedevice',
    ({ uid, type, value }) => isIn && sameId(uid, identityId) && post({ [type]: value }),
  )
  student.on('userleave', ({ uid }) => sameId(uid, identityId) && leave())
  student.on('endinteractive', leave)
  student.onLeave(leave)
}
