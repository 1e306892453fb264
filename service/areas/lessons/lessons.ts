import { Roles, teaches, type LectureAssistantState } from '@/shared/constants'
import { refusal, ServiceError } from '../../core/errors'
import { studentsOf, type Classroom } from '../classrooms/classrooms'
import type { Person } from '../people/people'
import { readableCode, type World } from '../../core/world'

export interface Lesson {
  id: string
  title: string
  classroomId: number
  /** Classrooms that are taught together with it. */
  cloneClassroomIds: number[]
  /** Person who opened it. */
  openedBy: number
  startedAt: number
  endedAt?: number
  /** The code that students type to check in. */
  inviteCode: string
  /** 5 for lessons of the current kind; older ones are taught with an older client. */
  version: number
  /** Check-in needs a rotating code. `passingCodes` maps the valid ones to their expiry time. */
  dynamicCode: boolean
  passingCodes: Map<string, number>
  reservationId?: number
  chapterId?: number
  sectionId?: number
  /** A rehearsal. */
  informal: boolean
  /** The class answers on paper. */
  digitalPen?: boolean
  /** Whether the lecture companion may listen. */
  companionState?: LectureAssistantState
  /** The companion's agent. */
  agentId?: number
  /** The director's scheme that it was started from. */
  liveCasterId?: number
  /** Check-in time by person id. */
  checkins: Map<number, number>
  /** Identity id of whoever announced it to the class; 0 as long as nobody has. */
  announcedBy: number
}

export type NewLesson = Pick<
  Lesson,
  | 'classroomId'
  | 'title'
  | 'cloneClassroomIds'
  | 'reservationId'
  | 'chapterId'
  | 'sectionId'
  | 'informal'
  | 'dynamicCode'
>

/** Words that no title may have. */
const badWords = ['赌博', '代考']

/** Starts a lesson, and ends those that the same teacher left running in its classrooms. */
export function startLesson(
  world: World,
  person: Person,
  wanted: NewLesson,
): { lesson: Lesson; ended: Lesson[] } {
  const classroom = world.classrooms.get(wanted.classroomId)
  if (!classroom) throw new ServiceError(refusal.unknownClassroom, '班级不存在')
  const role = classroom.members.get(person.id)
  if (!role) throw new ServiceError(refusal.notAMember, '您已不在该班级中')
  if (!teaches(role)) throw new ServiceError(refusal.notAllowed, '您没有权限在该班级开课')
  if (badWords.some(word => wanted.title.includes(word))) {
    throw new ServiceError(refusal.badWord, '标题中存在敏感词')
  }
  if (classroom.permittedLessons === 0) throw new ServiceError(refusal.usedUp, '超大班授课权限已用完')
  if (classroom.permittedLessons) classroom.permittedLessons--
  const clones = wanted.cloneClassroomIds.filter(id =>
    teaches(world.classrooms.get(id)?.members.get(person.id)),
  )
  const ended = runningLessons(world).filter(
    ({ classroomId, openedBy }) => [classroom.id, ...clones].includes(classroomId) && openedBy === person.id,
  )
  ended.forEach(endLesson)
  const lesson: Lesson = {
    ...wanted,
    digitalPen: classroom.digitalPen,
    id: String(world.newId()),
    title: wanted.title || classroom.name,
    cloneClassroomIds: clones,
    openedBy: person.id,
    startedAt: Date.now(),
    inviteCode: readableCode(5),
    version: 5,
    passingCodes: new Map(),
    checkins: new Map(),
    announcedBy: 0,
  }
  world.lessons.set(lesson.id, lesson)
  return { lesson, ended }
}

export function endLesson(lesson: Lesson): void {
  lesson.endedAt ??= Date.now()
}

/** The code to display now. A rotating code stays valid for 20 s, for slow phones. */
export function codeToShow(lesson: Lesson): string {
  if (!lesson.dynamicCode) return lesson.inviteCode
  const now = Date.now()
  for (const [code, until] of lesson.passingCodes) if (until < now) lesson.passingCodes.delete(code)
  const code = readableCode(6)
  lesson.passingCodes.set(code, now + 20_000)
  return code
}

const opens = (lesson: Lesson, code: string): boolean =>
  lesson.dynamicCode ? (lesson.passingCodes.get(code) ?? 0) > Date.now() : lesson.inviteCode === code

export const runningLessons = (world: World): Lesson[] =>
  [...world.lessons.values()].filter(lesson => lesson.endedAt === undefined)

/** The classrooms of a lesson: its own and those taught together with it. */
export const classroomsOf = (world: World, lesson: Lesson): Classroom[] =>
  [lesson.classroomId, ...lesson.cloneClassroomIds].map(id => world.classrooms.get(id)!)

export function roleIn(world: World, lesson: Lesson, person: Person): Roles | undefined {
  for (const classroom of classroomsOf(world, lesson)) {
    const role = classroom.members.get(person.id)
    if (role) return role
  }
  return undefined
}

export interface Entry {
  lessonId?: string
  inviteCode?: string
  joinIfNotIn?: boolean
}

const scanOnly = () => new ServiceError(refusal.scanOnly, '该课堂已开启动态二维码签到，请扫码签到进班')

/** Checks a person in by lesson id or invite code. `first` is true for the first check-in to this lesson. */
export function checkIn(
  world: World,
  person: Person,
  entry: Entry,
): { lesson: Lesson; classroom: Classroom; role: Roles; first: boolean } {
  const { lesson, classroom } = entry.inviteCode
    ? lessonByCode(world, person, entry.inviteCode)
    : lessonById(world, person, entry.lessonId)

  let role = classroom.members.get(person.id)
  if (!role) {
    if (!entry.joinIfNotIn) throw new ServiceError(refusal.notAMember, '啊哦～你还未加入这个班级')
    joinClassroom(world, classroom, person)
    role = Roles.STUDENT
  }
  const first = !lesson.checkins.has(person.id)
  // The lesson's card on the home page only leads back in.
  if (first && lesson.dynamicCode && !entry.inviteCode && !teaches(role)) throw scanOnly()
  if (first) lesson.checkins.set(person.id, Date.now())
  return { lesson, classroom, role, first }
}

function lessonById(
  world: World,
  person: Person,
  id: string | undefined,
): { lesson: Lesson; classroom: Classroom } {
  const lesson = world.lessons.get(id ?? '')
  if (!lesson) throw new ServiceError(refusal.unknownLesson, '您访问的课程不存在或您没有权限访问。')
  if (lesson.endedAt !== undefined) throw new ServiceError(refusal.lessonOver, '已经下课了。')
  const rooms = classroomsOf(world, lesson)
  return { lesson, classroom: rooms.find(room => room.members.has(person.id)) ?? rooms[0]! }
}

/** Finds the running lesson by its own or its classroom's invite code, ignoring case. */
function lessonByCode(world: World, person: Person, typed: string): { lesson: Lesson; classroom: Classroom } {
  const code = typed.toUpperCase()
  const lesson = [...world.lessons.values()].find(one => opens(one, code))
  const classroom = lesson
    ? world.classrooms.get(lesson.classroomId)!
    : [...world.classrooms.values()].find(({ inviteCode }) => inviteCode === code)
  if (!classroom) throw new ServiceError(refusal.unknownCode, '班级邀请码或课堂暗号不存在，请核实后重新输入')

  const running = lesson ?? runningLessons(world).find(one => classroomsOf(world, one).includes(classroom))
  if (!running || running.endedAt !== undefined) {
    // Members are pointed to the lesson's report; others are refused.
    throw running && classroom.members.has(person.id)
      ? new ServiceError(refusal.lessonReported, '老师已经下课了，您可以访问课堂报告查看授课记录。')
      : new ServiceError(refusal.lessonOver, '老师已经下课了，不能加入课堂。')
  }
  if (!lesson && running.dynamicCode) throw scanOnly()
  return { lesson: running, classroom }
}

export function joinClassroom(world: World, classroom: Classroom, person: Person): void {
  if (classroom.joining === 'nobody') {
    throw new ServiceError(refusal.closedClassroom, '老师已设定加入限制，当前班级不可加入')
  }
  if (classroom.joining === 'school' && !person.bound) {
    throw new ServiceError(refusal.unbound, '您未作身份绑定，请绑定后重新加入班级。', {
      data: {
        university_id: world.university.id,
        university_name: world.university.name,
        university_authen_url: `https://${world.host}/authorize/identity`,
      },
    })
  }
  if (studentsOf(world, classroom).length >= classroom.limit) {
    throw new ServiceError(refusal.fullClassroom, '该班级人数已达到系统上限，暂无法加入')
  }
  classroom.members.set(person.id, Roles.STUDENT)
}

/** An entry of the lists of running lessons, and what the client needs to open the lesson. */
export function onLessonEntry(world: World, lesson: Lesson, classroom: Classroom, person: Person) {
  const course = world.courses.get(classroom.courseId)!
  return {
    lessonId: lesson.id,
    classroomId: classroom.id,
    classroomName: classroom.name,
    courseId: course.id,
    courseName: course.name,
    role: classroom.members.get(person.id) ?? Roles.STUDENT,
    version: lesson.version,
    clone: classroom.clone || classroom.id !== lesson.classroomId,
    openTeacher: lesson.openedBy === person.id,
  }
}

/** Lessons that run now in somebody's classrooms, newest first. */
export function lessonsNow(world: World, person: Person, kind: 'current' | 'older') {
  return runningLessons(world)
    .filter(lesson => (lesson.version === 5) === (kind === 'current'))
    .sort((one, other) => other.startedAt - one.startedAt)
    .flatMap(lesson =>
      classroomsOf(world, lesson)
        .filter(classroom => classroom.members.has(person.id))
        .map(classroom => onLessonEntry(world, lesson, classroom, person)),
    )
}
