/*
 * Answers the home page's calls for running lessons and system messages, and records who saw or
 * opened a message. Two lesson lists come from lessonsNow, asked for different kinds, and the
 * second is renamed into the nested fields of its own call. The messages are shared by the whole
 * world, while the reports add the caller's id to the message they name.
 */
import { refusal, ServiceError } from '../../core/errors'
import type { Router } from '../../core/router'
import { lessonsNow } from '../lessons/lessons'
import { systemMessagesOf, type SystemMessage } from './notices'
import type { World } from '../../core/world'

function findMessage(world: World, id: number | undefined): SystemMessage {
  // A missing id matches no message and is refused like an unknown one.
  const message = systemMessagesOf(world).find(one => one.id === id)
  if (!message) throw new ServiceError(refusal.notAllowed, 'no such message')
  return message
}

/** What the home page lists beside the scheduled lessons. */
export function homeRoutes(routes: Router): void {
  routes.signedIn('GET', '/api/v3/classroom/on-lesson', ({ world, person }) => ({
    onLessonClassrooms: lessonsNow(world, person, 'current'),
  }))

  // Reshapes each lesson from flat camel-case fields into snake-case ones, with the course nested
  // in the classroom.
  routes.signedIn('GET', '/v/course_meta/on_lesson_courses', ({ world, person }) => ({
    on_lessons: lessonsNow(world, person, 'older').map(lesson => ({
      lesson_id: lesson.lessonId,
      ppt_version: lesson.version,
      clone: lesson.clone,
      open_teacher: lesson.openTeacher,
      classroom_has_permission: lesson.role <= 2,
      classroom: {
        id: lesson.classroomId,
        name: lesson.classroomName,
        course: { id: lesson.courseId, name: lesson.courseName },
      },
    })),
  }))

  routes.signedIn('GET', '/c27/online_courseware/lmr/system_message/', ({ world, service }) => {
    // The fields are picked one by one to keep the exposure and hit sets, which hold other
    // people's ids, out of the answer.
    const results = systemMessagesOf(world).map(({ id, title, content, link }) => ({
      id,
      title,
      content,
      link,
    }))
    const jump_link = `${service.phonePage(world)}#messages`
    return { jump_link, has_message: results.length > 0, results }
  })

  routes.signedIn('POST', '/c27/online_courseware/lmr/system_message/{id}/exposure/', call => {
    // The ids are in a set, so a person who reports the same message twice still counts once.
    findMessage(call.world, call.number('id')).exposures.add(call.person.id)
  })

  routes.signedIn('POST', '/c27/online_courseware/lmr/system_message/{id}/hits/', call => {
    findMessage(call.world, call.number('id')).hits.add(call.person.id)
  })

  // Usage reports: taken and only logged.
  routes.open('POST', '/video-log/log/track/', () => {})
}
