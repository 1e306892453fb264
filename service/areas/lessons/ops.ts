import type { Ops } from '../../core/ops'

export function lessonOps(ops: Ops): void {
  ops.anyone('xintiao', () => {}) // the heartbeat only keeps the socket open

  // The HTTP call ends the lesson, and the service then tells everybody itself.
  ops.presenter('lessonfinished', () => {})

  ops.presenter('wakelesson', ({ lesson, person, relay }) => {
    lesson.announcedBy = person.identityId
    relay()
  })

  // A watching teacher asks the presenter to hand the lesson over.
  ops.teacher('deprive', ({ sockets, lesson, person, message }) => {
    const presenter = sockets.presenter(lesson.id)
    if (!presenter?.person) return
    sockets.push(
      lesson.id,
      { ...message, userid: person.identityId, name: message.name || person.name },
      { identityId: presenter.person.identityId, role: 'addin' },
    )
  })

  ops.teacher('depriveaction', ({ sockets, lesson, member, person, message }) => {
    const identityId = Number(message.userid)
    // A client that hands over to its own teacher's other computer has lost the presenter's role already.
    if (member.role !== 'addin' && identityId !== person.identityId) return
    sockets.push(lesson.id, { ...message, name: person.name }, { identityId })
  })
}
