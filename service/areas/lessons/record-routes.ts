/*
 * Serves what a lesson's pages read and change after check-in: the lesson record, its title and
 * agent, and the invitation codes. Most routes take the lesson from the caller's bearer, while the
 * two classroom routes need only a sign-in and look the classroom up by id. Both invitation routes
 * get their code from codeToShow, so with a rotating code a read also registers a new valid code.
 */
import { LessonType, ReservationType, teaches } from '@/shared/constants'
import type { Lesson as LessonRecord } from '@/shared/records/lesson'
import { refusal, ServiceError } from '../../core/errors'
import type { Router } from '../../core/router'
import { studentsOf } from '../classrooms/classrooms'
import { codeToShow, type Lesson } from './lessons'
import type { Person } from '../people/people'
import { reservationsOf } from '../reservations/reservations'
import type { World } from '../../core/world'

/**
 * A lesson without a reservation is looked up under 0; whatever is not found there counts as NONE.
 */
const reservationType = (world: World, { reservationId }: Lesson): ReservationType => {
  const reservation = reservationsOf(world).get(reservationId ?? 0)
  if (!reservation) return ReservationType.NONE
  return reservation.meeting ? ReservationType.MEETING : ReservationType.NOMEETING
}

function lessonRecord(world: World, lesson: Lesson, person: Person): LessonRecord {
  // The students of a clone classroom may read only their own.
  const isMember = (id: number) => world.classrooms.get(id)?.members.has(person.id)
  // The lesson's own classroom is tried first, then the clones in order. With own classroom 7 and
  // clones 8 and 9, a student of 9 alone gets 9, and somebody who is in none of them gets 7.
  const classroomId = [lesson.classroomId, ...lesson.cloneClassroomIds].find(isMember) ?? lesson.classroomId
  const teacher = world.people.get(lesson.openedBy)!
  return {
    lessonId: lesson.id,
    title: lesson.title,
    classroomId,
    courseId: world.classrooms.get(classroomId)!.courseId,
    type: LessonType['ON-CAMPUS'],
    reservationType: reservationType(world, lesson),
    teacher: {
      identityId: teacher.identityId,
      userId: teacher.id,
      name: teacher.name,
      avatar: teacher.avatar,
    },
    startTime: lesson.startedAt,
    endTime: lesson.endedAt ?? 0,
    informal: lesson.informal,
    qrCodeState: lesson.dynamicCode,
    hasLiveCaster: lesson.liveCasterId !== undefined,
    digitalPen: lesson.digitalPen ?? false,
    lessonCompanionState: lesson.companionState ?? 0,
    agentId: lesson.agentId,
    records: {},
  }
}

/** What the pages of a lesson read once they have checked in. */
export function lessonRecordRoutes(routes: Router): void {
  routes.inLesson('GET', '/api/v3/lesson/basic-info', ({ world, lesson, person }) =>
    lessonRecord(world, lesson, person),
  )

  routes.teaching('POST', '/api/v3/lesson/change-lesson-name', ({ lesson, text }) => {
    const title = text('lessonName').trim()
    // The page must name the same lesson as its bearer, so a page left open on another lesson
    // can't rename this one. A title of blanks is empty after trimming and gets the same refusal.
    if (text('lessonId') !== lesson.id || !title)
      throw new ServiceError(refusal.notAllowed, '无法修改课程标题')
    lesson.title = title
  })

  routes.teaching('POST', '/api/v3/lesson/update-ai-agent', ({ lesson, number }) => {
    lesson.agentId = number('agentId')
  })

  routes.inLesson('GET', '/api/v3/lesson/university-info', ({ world }) => ({
    universityId: world.university.id,
    universityName: world.university.name,
  }))

  routes.inLesson('GET', '/api/v3/lesson/get-invitation', ({ lesson, request }) => {
    // Called once and used twice: a second call would make another rotating code, and the picture
    // would no longer match the text.
    const inviteCode = codeToShow(lesson)
    return { inviteCode, qrImage: `${request.base}/qr/lesson/${inviteCode}.png` }
  })

  routes.inLesson('GET', '/api/v3/lesson/fetch-dynamic-invitation', ({ service, world, lesson }) => ({
    qrContent: service.phonePage(world, { join: codeToShow(lesson) }),
  }))

  /** Whether a new lesson there may have a changing QR code, and whether the teacher last wanted one. */
  routes.signedIn('GET', '/api/v3/classroom/lesson-config', ({ world, person, number }) => {
    const classroom = world.classrooms.get(number('classroomId') ?? 0)
    if (!classroom) throw new ServiceError(refusal.unknownClassroom, '班级不存在')
    // The result is 1 only for somebody who teaches this classroom and also has a bound identity.
    const permission = Number(teaches(classroom.members.get(person.id)) && person.bound)
    return { qrCodeConfig: { permission, userState: Number(person.settings['qrCodeState'] ?? 0) } }
  })

  routes.signedIn('GET', '/api/v3/classroom/basic-info', ({ world, person, number }) => {
    const classroom = world.classrooms.get(number('classroom_id') ?? 0)
    // An unknown classroom and one that the caller isn't in get the same refusal, so the reply
    // doesn't tell which ids exist.
    if (!classroom?.members.has(person.id)) {
      throw new ServiceError(refusal.notAMember, '啊哦～你还未加入这个班级')
    }
    return {
      id: classroom.id,
      name: classroom.name,
      courseId: classroom.courseId,
      courseName: world.courses.get(classroom.courseId)!.name,
      studentCount: studentsOf(world, classroom).length,
      role: classroom.members.get(person.id),
      pro: true,
    }
  })
}
