/*
 * Starts and ends the lessons of a director scheme through two signed-in calls. Both look the
 * scheme up with `findProgram`, so a caller who may not use it is refused before anything changes.
 * Start stamps the scheme's `liveCasterId` on the new lesson, and end finds the lessons to finish
 * by that stamp.
 */
import { teaches } from '@/shared/constants'
import { refusal, ServiceError } from '../../core/errors'
import type { Router, SignedInCall } from '../../core/router'
import { findProgram } from '../director-schemes/schemes'
import { checkIn, endLesson, runningLessons, startLesson, type Lesson } from '../lessons/lessons'
import { announceEnd, enterLesson, issueLessonToken } from '../lessons/routes'
import { endInteractive, interactiveOf } from '../meeting/meeting'
import { addEvent } from '../timeline/timeline'

/** The director's pages know only this provider of meetings. */
const provider = 2

function finish({ sockets }: SignedInCall, lesson: Lesson): void {
  endInteractive({ sockets, lesson })
  endLesson(lesson)
  announceEnd(sockets, lesson)
}

/** A director lesson is a lesson whose meeting runs from its start to its end. */
export function directorLessonRoutes(routes: Router): void {
  routes.signedIn('POST', '/api/v3/live/caster/start', call => {
    const { world, person, number, text } = call
    const { liveCasterId } = findProgram(call)
    const classroomId = number('classroomId') ?? 0
    const role = world.classrooms.get(classroomId)?.members.get(person.id)
    if (role && !teaches(role)) throw new ServiceError(refusal.notAllowed, '非教师身份', { status: 401 })

    // Collected before the new lesson starts, so that the loop below cannot end the new one as
    // well.
    const running = runningLessons(world).filter(lesson => lesson.classroomId === classroomId)
    const { lesson } = startLesson(world, person, {
      classroomId,
      title: text('title'),
      cloneClassroomIds: [],
      informal: false,
      dynamicCode: false,
    })
    // The old lessons end only after `startLesson` has returned, so a start that throws leaves
    // them running.
    for (const old of running) finish(call, old)

    lesson.liveCasterId = liveCasterId
    interactiveOf(lesson).running = { provider, fsState: 0, fssState: 2 }
    addEvent(lesson, 'INTERACTIVE_ON')
    checkIn(world, person, { lessonId: lesson.id })
    enterLesson(call, lesson)
    return {
      lessonId: lesson.id,
      lessonToken: issueLessonToken(call, lesson),
      identityId: person.identityId,
      role,
    }
  })

  routes.signedIn('POST', '/api/v3/live/caster/end', call => {
    const { liveCasterId } = findProgram(call)
    for (const lesson of runningLessons(call.world)) {
      // Lessons of other schemes keep running. If one scheme runs in two classrooms, both lessons
      // end here.
      if (lesson.liveCasterId === liveCasterId) finish(call, lesson)
    }
  })
}
