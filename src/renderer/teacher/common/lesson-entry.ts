import { indexIpc } from '@/renderer/common/index-ipc'
import type { LessonContext } from '@/shared/channels/lesson-window'
import { teaches, type Roles } from '@/shared/constants'
import type { Id } from '@/shared/records/id'
import type { OnLessonClassroom } from '@/shared/records/lesson'
import { useStore } from '@/store'
import { getCurrentScope } from 'vue'
import { useRouter, type LocationQueryRaw } from 'vue-router'

/** How the user enters a lesson, for the service's statistics. */
export const CheckinSource = { TEACHING: 0, LINK: 6, LESSON_LIST: 42, CODE: 43 } as const
export type CheckinSource = (typeof CheckinSource)[keyof typeof CheckinSource]

/** What the caller knows about the lesson to enter. */
export type LessonEntry = LessonContext &
  Partial<Pick<OnLessonClassroom, 'openTeacher' | 'clone'>> & { lessonId: Id }

const taughtKey = 'TaughtLesson'
/** The id of the lesson that was taught last on this computer. A teacher may have several running. */
export const lastTaughtLesson = () => localStorage.getItem(taughtKey) ?? undefined

/** Navigates to a lesson: the teacher's page for its teacher, student mode for everybody else. */
export function useEnterLesson() {
  const router = useRouter()
  const { dispatch } = useStore()
  const caller = getCurrentScope()!
  const shows = (page: string) => router.currentRoute.value.matched.some(({ name }) => name === page)

  return async function enterLesson(
    entry: LessonEntry,
    role: Roles,
    source: CheckinSource = CheckinSource.TEACHING,
  ): Promise<void> {
    // The user left the calling page while the request was pending.
    if (!caller.active) return
    const { lessonId: id, wakelesson, classroomId, type, from, clone } = entry
    if (!teaches(role) || entry.openTeacher === false || clone) {
      await router.replace({ path: '/student', query: { id, source, clone: clone ? 'true' : '' } })
      if (!shows('student')) return
      dispatch('setLesson', entry)
      indexIpc.sendJoinCourse({ ...entry, source })
      return
    }
    const query = Object.entries({ wakelesson, classroomId, type, from }).filter(([, value]) => value)
    await router.push({ path: '/teacher', query: { id, ...(Object.fromEntries(query) as LocationQueryRaw) } })
    if (!shows('teacher')) return
    localStorage.setItem(taughtKey, String(id))
    dispatch('setLesson', entry)
    // Let the page render before the window grows. IPC can't clone a reactive object, so send a copy.
    setTimeout(() => shows('teacher') && indexIpc.sendStartCourse({ ...entry }), 1000)
  }
}
