import { Roles, teaches } from '@/shared/constants'
import type { Chapter, CourseEntry } from '@/shared/records/course'
import { refusal, ServiceError } from '../../core/errors'
import type { Person } from '../people/people'
import { readableCode, type World } from '../../core/world'

export interface Course {
  id: number
  name: string
  /** Who may add classrooms to it. */
  ownerId: number
  /** 0 for a course that a teacher created outside the university's register. */
  universityId: number
  chapters: Chapter[]
  archived: boolean
}

export interface Classroom {
  id: number
  name: string
  courseId: number
  /** Taught together with another classroom; its lessons belong to that one. */
  clone: boolean
  /** Students join the classroom with it. */
  inviteCode: string
  /** Who may join: everybody, people of the school alone, or nobody. */
  joining: 'everybody' | 'school' | 'nobody'
  limit: number
  /** An extra-large class needs a permission, good for this many more lessons. */
  permittedLessons?: number
  /** The class answers on paper, with digital pens. */
  digitalPen?: boolean
  /** Role of each member, by person id. */
  members: Map<number, Roles>
  /** Groupings of the class, each into teams. */
  groups: Group[]
}

export interface Group {
  id: number
  name: string
  /** The students are still forming their teams. */
  active?: boolean
  teams: { id: number; name: string; members: number[] }[]
}

export function studentsOf(world: World, classroom: Classroom): Person[] {
  return [...classroom.members]
    .filter(([, role]) => role === Roles.STUDENT)
    .map(([id]) => world.people.get(id)!)
}

/** The courses that a person teaches, each with that person's classrooms. */
export function coursesOf(world: World, person: Person): CourseEntry[] {
  const own = [...world.classrooms.values()].filter(({ members }) => teaches(members.get(person.id)))
  const taught = [...world.lessons.values()].filter(({ openedBy }) => openedBy === person.id)
  const last = taught.sort((one, other) => other.startedAt - one.startedAt)[0]
  const lastCourse = world.classrooms.get(last?.classroomId ?? 0)?.courseId

  return [...world.courses.values()]
    .map(course => ({ course, classrooms: own.filter(({ courseId }) => courseId === course.id) }))
    .filter(({ course, classrooms }) => classrooms.length > 0 || course.ownerId === person.id)
    .map(({ course, classrooms }) => ({
      courseId: course.id,
      courseName: course.name,
      teacherManage: course.ownerId === person.id,
      universityId: course.universityId,
      ...(course.universityId && { universityLogo: `https://${world.host}/university.svg` }),
      classrooms: classrooms.map(({ id, name }) => ({ classroomId: id, classroomName: name })),
      archived: course.archived,
      active: course.id === lastCourse,
    }))
}

export function addCourse(world: World, name: string, owner: Person, rest: Partial<Course> = {}): Course {
  const id = world.newId()
  const course = { id, name, ownerId: owner.id, universityId: 0, chapters: [], archived: false, ...rest }
  world.courses.set(id, course)
  return course
}

export function addClassroom(
  world: World,
  course: Course,
  name: string,
  members: Classroom['members'],
  rest: Partial<Classroom> = {},
): Classroom {
  const classroom: Classroom = {
    id: world.newId(),
    name,
    courseId: course.id,
    clone: false,
    inviteCode: readableCode(6),
    joining: 'everybody',
    limit: 500,
    members,
    groups: [],
    ...rest,
  }
  world.classrooms.set(classroom.id, classroom)
  return classroom
}

/** Creates a classroom in one of the teacher's courses, or in a new course. */
export function createClassroom(
  world: World,
  person: Person,
  { classroomName, courseName, courseId }: { classroomName: string; courseName: string; courseId?: number },
): Classroom {
  const known = world.courses.get(courseId ?? 0)
  if (courseId !== undefined && known?.ownerId !== person.id) {
    throw new ServiceError(refusal.notAllowed, '您没有权限在该课程下添加班级')
  }
  if (!classroomName.trim() || !(known ?? courseName.trim())) {
    throw new ServiceError(refusal.notAllowed, '名称不能为空')
  }
  const course = known ?? addCourse(world, courseName, person)
  return addClassroom(world, course, classroomName, new Map([[person.id, Roles.TEACHER]]))
}
