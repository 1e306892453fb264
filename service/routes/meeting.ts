/*
 * Keeps a lesson's meeting as a set of identity ids, changed over HTTP and announced over the
 * lesson's sockets to everybody in the lesson, the caller included.
 */
import { Roles } from '@/shared/constants'
import type { Router } from '../core/router'
import { roleIn } from '../world/lessons'

/** As the members of a meeting know each other. */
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
    lesson.meeting.add(uid)
    // Somebody without a role in the lesson counts as a student.
    const role = roleNames[roleIn(world, lesson, person) ?? Roles.STUDENT]
    const devices = { video: flag('video'), audio: flag('audio') }
    sockets.push(lesson.id, { op: 'userjoin', uid, name, avatar, role, ...devices })
  })

  routes.inLesson('POST', '/api/v3/lesson/meeting/leave', ({ sockets, lesson, person }) => {
    // Leaving twice, or without having joined, announces nothing.
    if (!lesson.meeting.delete(person.identityId)) return
    sockets.push(lesson.id, { op: 'userleave', uid: person.identityId })
  })
}
