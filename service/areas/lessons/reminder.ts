import { refusal, ServiceError } from '../../core/errors'
import type { Router } from '../../core/router'
import { perWorld } from '../../core/state'
import { studentsOf } from '../classrooms/classrooms'
import { classroomsOf, codeToShow, type Lesson } from './lessons'

const remindedOf = perWorld(() => new Set<Lesson>())

/** The teacher reminds the class that the lesson has begun. */
export function reminderRoutes(routes: Router): void {
  routes.teaching('POST', '/api/v3/lesson/start-lesson-notify', ({ world, lesson }) => {
    if (lesson.informal) throw new ServiceError(refusal.notAllowed, '当前为测试课，无法发送上课提醒')
    remindedOf(world).add(lesson)
  })

  /** The reminders on this student's phone, of lessons that still run. A dynamic code must be scanned in class. */
  routes.signedIn('GET', '/phone/calls/reminders', ({ world, person }) =>
    [...remindedOf(world)]
      .filter(lesson => !lesson.endedAt)
      .filter(lesson =>
        classroomsOf(world, lesson).some(classroom => studentsOf(world, classroom).includes(person)),
      )
      .map(lesson => ({
        id: lesson.id,
        title: lesson.title,
        code: lesson.dynamicCode ? '' : codeToShow(lesson),
      })),
  )
}
