import { indexIpc } from '@/renderer/common/index-ipc'
import { useTimers } from '@/renderer/common/use-timers'
import { teaches } from '@/shared/constants'
import { sameId } from '@/shared/records/id'
import type { OnLessonClassroom } from '@/shared/records/lesson'
import type { Reservation } from '@/shared/records/reservation'
import { computed, ref, shallowReactive, shallowRef, watch } from 'vue'
import { lastTaughtLesson } from '../common/lesson-entry'
import { fetchAllOnLessonClassrooms, fetchReservationList, type LessonKind } from '../common/lesson-lists'

/**
 * The running and scheduled lessons. Each list shows as soon as it arrives. A failed request keeps the
 * previous list, so that a bad network hides no lesson.
 */
export function useHomeLists() {
  const { after } = useTimers()
  const lessons = shallowReactive<{ [kind in LessonKind]?: OnLessonClassroom[] }>({})
  const appointList = shallowRef<Reservation[]>()
  const courseList = computed(() => [...(lessons.current ?? []), ...(lessons.older ?? [])])
  const isEmpty = computed(
    () => lessons.current && lessons.older && !courseList.value.length && appointList.value?.length === 0,
  )

  /** A list that was never read must not look like an empty one. */
  const hasFailed = ref(false)

  /** Ignore a reply that is older than the list shown. */
  let asked = 0

  /** Resolves to whether it has read the running lessons that are shown now. */
  async function loadLists(): Promise<boolean> {
    const turn = ++asked
    let isRead = false
    await Promise.all([
      fetchAllOnLessonClassrooms((kind, found) => {
        if (turn !== asked) return
        lessons[kind] = found ?? lessons[kind]
        if (kind === 'current') isRead = found !== undefined
      }),
      fetchReservationList().then(found => {
        if (turn === asked) appointList.value = found ?? appointList.value
      }),
    ])
    if (turn === asked) hasFailed.value = !(lessons.current && lessons.older && appointList.value)
    return isRead
  }

  /** The lesson that the add-in resumes or ends: the teacher's own, and of several the one taught last. */
  const teachLesson = computed(() => {
    const taught = courseList.value.filter(({ role, version }) => teaches(role) && version === 5)
    const own = taught.filter(({ openTeacher, clone }) => openTeacher && !clone)
    return own.find(({ lessonId }) => sameId(lessonId, lastTaughtLesson())) ?? own[0] ?? taught[0]
  })

  /** Then a further press on PowerPoint's "end lesson" must not end another one. */
  function isLastTaughtOver(): boolean {
    const last = lastTaughtLesson()
    return Boolean(last && lessons.current?.every(({ lessonId }) => !sameId(lessonId, last)))
  }

  // The teacher is likely to resume, so the main process preloads the session cookie.
  watch(
    () => teachLesson.value !== undefined,
    isTeaching => isTeaching && after(2000, indexIpc.preloadTeacher),
  )

  return { courseList, appointList, teachLesson, isLastTaughtOver, isEmpty, hasFailed, loadLists }
}
