/*
 * Serves the lists of a lesson's students: checked in, not checked in, found by a search, and the
 * whole class. They are computed for each request from the classrooms and the lesson's check-ins,
 * so nothing is stored here. The first and the third can add the state of the video meeting to
 * their entries.
 */
import type { Router } from '../../core/router'
import type { Lesson } from '../lessons/lessons'
import { participantsOf } from '../meeting/meeting'
import type { Person } from '../people/people'
import { checkedInStudents, wholeClass } from './members'

const detailsOf = ({ name, avatar, schoolNumber }: Person) => ({ name, avatar, schoolNumber })

/** The meeting's state is filled in only for a caller who asks for it. */
function memberEntry(lesson: Lesson, student: Person, meeting: boolean) {
  // Undefined also for a student who has not joined the meeting, in which case the three fields
  // below are false.
  const devices = meeting ? participantsOf(lesson).get(student.identityId) : undefined
  return {
    identityId: student.identityId,
    ...detailsOf(student),
    role: 'student',
    joined: Boolean(devices),
    video: devices?.video ?? false,
    audio: devices?.audio ?? false,
  }
}

export function memberRoutes(routes: Router): void {
  routes.inLesson('GET', '/api/v3/lesson/checkin-list', ({ world, lesson, number, flag }) => {
    // With the default size, page 2 takes positions 20 to 39. `totalNum` still counts all who have
    // checked in, not just the page.
    const size = Math.max(1, number('page_size') ?? 20)
    const page = Math.max(1, number('current_page') ?? 1)
    const here = checkedInStudents(world, lesson)
    return {
      currentPage: page,
      totalNum: here.length,
      items: here
        .slice((page - 1) * size, page * size)
        .map(student => memberEntry(lesson, student, flag('meeting'))),
    }
  })

  routes.teaching('GET', '/api/v3/lesson/uncheckin-list', ({ world, lesson }) => {
    // Check-ins are keyed by person id, but the `id` sent out is the identity id.
    const items = wholeClass(world, lesson)
      .filter(({ id }) => !lesson.checkins.has(id))
      .map(student => ({ id: student.identityId, ...detailsOf(student) }))
    return { totalNum: items.length, items }
  })

  routes.teaching('GET', '/api/v3/lesson/search-member', ({ world, lesson, text, flag }) => {
    // Both sides are lowercased and compared as plain text. A blank query is contained in every
    // name and so returns the whole class.
    const query = text('query').trim().toLowerCase()
    const items = wholeClass(world, lesson)
      .filter(({ name, schoolNumber }) =>
        [name, schoolNumber].some(field => field?.toLowerCase().includes(query)),
      )
      .map(student => ({
        ...memberEntry(lesson, student, flag('meeting')),
        participate: lesson.checkins.has(student.id),
      }))
    return { items }
  })

  routes.teaching('GET', '/api/v3/lesson/query-student-list', ({ world, lesson }) => ({
    list: wholeClass(world, lesson).map(student => ({
      identityId: student.identityId,
      ...detailsOf(student),
    })),
  }))
}
