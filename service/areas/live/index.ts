/*
 * Joins the live routes of teachers, students and the console, and greets a person with the
 * running live's id if the class may watch it.
 */
import type { Area } from '../../core/area'
import { consoleRoutes } from './console'
import { runningLive } from './lives'
import { studentRoutes } from './student-routes'
import { teacherRoutes } from './teacher-routes'

export const live: Area = {
  routes(routes) {
    teacherRoutes(routes)
    studentRoutes(routes)
    consoleRoutes(routes)
  },
  hello({ lesson }) {
    const running = runningLive(lesson)
    return running?.wsPush ? { liveid: running.liveId } : {}
  },
}
