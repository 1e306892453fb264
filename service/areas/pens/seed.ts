/*
 * Sets up a running lesson whose students write with digital pens. It borrows students that are
 * already in the world, gives most of them a pen, then adds a teacher, a course, a classroom and a
 * lesson that refer to one another by id. The people must therefore be seeded first.
 */
import { Roles } from '@/shared/constants'
import type { World } from '../../core/world'
import { addClassroom, addCourse } from '../classrooms/classrooms'
import { addPerson, Occupation } from '../people/people'
import { penOwnersOf } from './pens'

/** A teacher whose class answers on paper: 62 students, of whom the first 60 have the pens "PEN-001" and so on. */
export function seedPens(world: World, now: number): void {
  const students = [...world.people.values()]
    .filter(({ occupation }) => occupation === Occupation.STUDENT)
    .slice(0, 62)
  // The index starts at 0, so the first student gets PEN-001 and the sixtieth PEN-060. The last
  // two of the class are left without a pen.
  students
    .slice(0, 60)
    .forEach((student, n) => penOwnersOf(world).set(`PEN-${String(n + 1).padStart(3, '0')}`, student))

  const teacher = addPerson(world, '顾书宁', {
    occupation: Occupation.TEACHER,
    schoolNumber: 'T0021',
    phone: '13800000021',
    email: 'gu@yunling.test',
    note: 'a running lesson with digital pens',
  })
  const course = addCourse(world, '理论力学', teacher, { universityId: world.university.id })
  const members = new Map<number, Roles>([[teacher.id, Roles.TEACHER]])
  for (const { id } of students) members.set(id, Roles.STUDENT)
  const classroom = addClassroom(world, course, '纸笔课堂班', members, {
    inviteCode: 'LLLX01',
    digitalPen: true,
  })

  const id = String(world.newId())
  // The lesson began five minutes ago and 24 students checked in a minute later, so 36 pen owners
  // can still enter by answering.
  world.lessons.set(id, {
    id,
    title: '第四讲 牛顿运动定律',
    classroomId: classroom.id,
    cloneClassroomIds: [],
    openedBy: teacher.id,
    startedAt: now - 5 * 60_000,
    inviteCode: 'PEN42',
    version: 5,
    dynamicCode: false,
    passingCodes: new Map(),
    informal: false,
    digitalPen: true,
    checkins: new Map(students.slice(0, 24).map(({ id }) => [id, now - 4 * 60_000])),
    announcedBy: teacher.identityId,
  })
}
