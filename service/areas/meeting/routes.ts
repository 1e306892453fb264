import { Roles } from '@/shared/constants'
import type { Router } from '../../core/router'
import { perLesson } from '../../core/state'
import { roleIn } from '../lessons/lessons'

/** The people in the lesson's video meeting by identity id, and which of their devices are on. */
export const participantsOf = perLesson(() => new Map<number, { audio: boolean; video: boolean }>())

/** Role names as the meeting's messages spell them. */
const roleNames: Record<Roles, string> = {
  [Roles.TEACHER]: 'lecturer',
  [Roles.COLLABORATOR]: 'collaborator',
  [Roles.STUDENT]: 'student',
  [Roles.AUDITORS]: 'student',
}

/** The lesson's video meeting. */
export function meetingRoutes(routes: Router): void {
  routes.inLesson('POST', '/api/v3/lesson/meeting/join', ({ world, sockets, lesson, person, flag }) => {
    const { identityId: uid, name, avatar } = person
    const role = roleNames[roleIn(world, lesson, person) ?? Roles.STUDENT]
    const devices = { video: flag('video'), audio: flag('audio') }
    participantsOf(lesson).set(uid, devices)
    sockets.push(lesson.id, { op: 'userjoin', uid, name, avatar, role, ...devices })
  })

  routes.inLesson('POST', '/api/v3/lesson/meeting/leave', ({ sockets, lesson, person }) => {
    if (!participantsOf(lesson).delete(person.identityId)) return
    sockets.push(lesson.id, { op: 'userleave', uid: person.identityId })
  })
}
