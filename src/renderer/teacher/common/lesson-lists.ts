import { API } from '@/renderer/common/api'
import { callService, unwrap, type CallFailure } from '@/renderer/common/call-service'
import { formatTime } from '@/renderer/common/format-time'
import { Roles, teaches } from '@/shared/constants'
import type { Id } from '@/shared/records/id'
import type { OnLessonClassroom } from '@/shared/records/lesson'
import type { Reservation, ReservationDetail } from '@/shared/records/reservation'

/** Timeout for each list, so that a slow one does not block the page. */
const listConfig = { timeout: 10_000 }

/** Lessons of the current clients, and those that older ones still teach. */
export type LessonKind = 'current' | 'older'

/** An edition of the service may have no older lessons or no bookings, and then refuses the list. */
function emptyIfRefused(failure: CallFailure): [] | undefined {
  console.error('fetch lessons error:', failure.message)
  return failure.isFinal ? [] : undefined
}

/**
 * Loads the user's classrooms with a running lesson from both endpoints in parallel. `show` receives each
 * result as it arrives, or undefined if that request fails. Never rejects.
 */
export async function fetchAllOnLessonClassrooms(
  show: (kind: LessonKind, lessons?: OnLessonClassroom[]) => void,
): Promise<void> {
  const tell = async (kind: LessonKind, lessons: Promise<OnLessonClassroom[]>) =>
    show(kind, await lessons.catch(emptyIfRefused))
  await Promise.all([tell('current', fetchOnLessonClassrooms()), tell('older', fetchOldLessons())])
}

/** Current-version lessons only. Rejects with a `CallFailure`. */
export async function fetchOnLessonClassrooms(): Promise<OnLessonClassroom[]> {
  const reply = await callService('GET', API.index.classroom_on_lesson, undefined, listConfig)
  return (unwrap(reply)?.onLessonClassrooms ?? []).map(entry => ({ ...entry, version: 5 }))
}

/** The lessons that run in classes of the signed-in teacher: own ones, and then colleagues'. Rejects as above. */
export async function fetchRunningLessons(): Promise<OnLessonClassroom[]> {
  const lessons = (await fetchOnLessonClassrooms()).filter(({ role }) => teaches(role))
  return lessons.sort((one, other) => Number(other.openTeacher) - Number(one.openTeacher))
}

async function fetchOldLessons(): Promise<OnLessonClassroom[]> {
  const reply = await callService('GET', API.index.on_lesson_courses, undefined, listConfig)
  return (unwrap(reply)?.on_lessons ?? []).map(({ classroom, ...lesson }) => ({
    classroomId: classroom.id,
    classroomName: classroom.name,
    courseId: classroom.course.id,
    courseName: classroom.course.name,
    lessonId: lesson.lesson_id,
    role: lesson.classroom_has_permission ? Roles.TEACHER : Roles.STUDENT,
    version: lesson.ppt_version,
    clone: lesson.clone ?? false,
    openTeacher: lesson.open_teacher,
  }))
}

/** The teacher's scheduled lessons; undefined if the request fails. */
export async function fetchReservationList(): Promise<Reservation[] | undefined> {
  const reply = await callService('GET', API.index.reservation_list, undefined, listConfig)
  return reply.ok ? (reply.data?.reservationList ?? []) : emptyIfRefused(reply)
}

/** Rejects with a `CallFailure`. */
export async function fetchReservationDetail(reservationId: Id): Promise<ReservationDetail | undefined> {
  return unwrap(await callService('GET', API.index.reservation_detail, { reservationId }))?.reservationDetail
}

const weekdays = { en: ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'], zh_CN: [...'日一二三四五六'] }
const months = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sept', 'Oct', 'Nov', 'Dec']

/** "Fri, Jan 05, 2024" or "2024年01月05日 星期五" in local time; empty for an invalid date. */
export function formatLessonDate(time: number | string | Date, lang: string): string {
  const date = new Date(time)
  if (Number.isNaN(date.getTime())) return ''
  if (lang !== 'en') return `${formatTime(date, 'YYYY年MM月DD日')} 星期${weekdays.zh_CN[date.getDay()]}`
  return `${weekdays.en[date.getDay()]}, ${months[date.getMonth()]} ${formatTime(date, 'DD, YYYY')}`
}
