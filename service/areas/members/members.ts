/*
 * Works out who belongs to a lesson's class and who of them has checked in, for the lists and the
 * random pick.
 */
import type { World } from '../../core/world'
import { studentsOf } from '../classrooms/classrooms'
import { classroomsOf, type Lesson } from '../lessons/lessons'
import type { Person } from '../people/people'

/** The students of the lesson's classrooms, each once. */
export const wholeClass = (world: World, lesson: Lesson): Person[] => [
  ...new Set(classroomsOf(world, lesson).flatMap(classroom => studentsOf(world, classroom))),
]

/** In order of arrival. */
export function checkedInStudents(world: World, lesson: Lesson): Person[] {
  // Keyed by person id like the check-ins, which supply the order. Somebody who checked in without
  // being a student of the class is dropped.
  const students = new Map(wholeClass(world, lesson).map(student => [student.id, student]))
  return [...lesson.checkins]
    .sort(([, one], [, other]) => one - other)
    .flatMap(([id]) => students.get(id) ?? [])
}
