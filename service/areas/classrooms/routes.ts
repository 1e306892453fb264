/*
 * Lets a signed-in person list taught courses, create a classroom and read a course outline,
 * leaving ownership and name rules to createClassroom.
 */
import { refusal, ServiceError } from '../../core/errors'
import type { Router } from '../../core/router'
import { coursesOf, createClassroom } from './classrooms'

/** Where a lesson can be held, and how. */
export function classroomRoutes(routes: Router): void {
  routes.signedIn('GET', '/api/v3/classroom/drop-down', ({ world, person }) => ({
    courses: coursesOf(world, person),
  }))

  routes.signedIn('POST', '/api/v3/classroom/create', ({ world, person, text, number }) => {
    // Without a courseId a new course is created from courseName; with one, the person must own
    // that course.
    const { id: classroomId, courseId } = createClassroom(world, person, {
      classroomName: text('classroomName'),
      courseId: number('courseId'),
      courseName: text('courseName'),
    })
    return { classroomId, courseId }
  })

  routes.signedIn('GET', '/api/classroom_course_chapter', ({ world, number }) => {
    // A missing id is looked up as 0, so it normally ends in the same refusal as an unknown one.
    const classroom = world.classrooms.get(number('classroom_id') ?? 0)
    if (!classroom) throw new ServiceError(refusal.unknownClassroom, '找不到班级')
    return { course_chapter_tree: world.courses.get(classroom.courseId)!.chapters }
  })
}
