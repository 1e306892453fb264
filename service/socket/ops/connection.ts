import type { Lesson } from '../../world/lessons'
import type { Ops } from '../ops'

/** What somebody who comes in learns of the lesson in the answer to his hello. */
export const lessonState = ({ meeting, danmu }: Lesson) => ({ interactive: meeting.size > 0, danmu })

export function connectionOps(ops: Ops): void {
  ops.set('xintiao', () => {}) // the heartbeat only keeps the line open

  // The end comes from the call that ends the lesson; the service itself tells everybody.
  ops.set('lessonfinished', () => {})

  ops.set('wakelesson', ({ member, relay }) => {
    member.lesson.announcedBy = member.person.identityId
    relay()
  })

  ops.set('turnondanmu', ({ member, relay }) => {
    member.lesson.danmu = true
    relay()
  })

  ops.set('turnoffdanmu', ({ member, relay }) => {
    member.lesson.danmu = false
    relay()
  })

  // A teacher who watches asks the one who presents to hand the lesson over.
  ops.set('deprive', ({ sockets, member, message }) => {
    const presenter = sockets.presenter(member.lesson.id)
    if (!presenter?.person) return
    const { identityId: userid, name } = member.person
    sockets.push(
      member.lesson.id,
      { ...message, userid, name: message.name || name },
      { identityId: presenter.person.identityId, role: 'addin' },
    )
  })

  ops.set('depriveaction', ({ sockets, member, message }) => {
    const { name } = member.person
    sockets.push(member.lesson.id, { ...message, name }, { identityId: Number(message.userid) })
  })
}
