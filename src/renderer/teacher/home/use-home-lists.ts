import { indexIpc } from '@/renderer/common/index-ipc'
import { useTimers } from '@/renderer/common/use-timers'
import { teaches } from '@/shared/constants'
import type { OnLessonClassroom } from '@/shared/records/lesson'
import type { Reservation } from '@/shared/records/reservation'
import { computed, shallowReactive, shallowRef, watch } from 'vue'
import { fetchAllOnLessonClassrooms, fetchReservationList, type LessonKind } from '../common/lesson-lists'

/**
 * The lessons that run now and those that are coming. Each list shows as soon as it is there. One that can't be
 * had stays as it was, so that a bad network takes no lesson away, and is empty at first.
 */
export function useHomeLists() {
  const { after } = useTimers()
  const lessons = shallowReactive<{ [kind in LessonKind]?: OnLessonClassroom[] }>({})
  const appointList = shallowRef<Reservation[]>()
  const courseList = computed(() => [...(lessons.current ?? []), ...(lessons.older ?? [])])
  const isEmpty = computed(
    () => lessons.current && lessons.older && !courseList.value.length && appointList.value?.length === 0,
  )

  /** An answer that was asked for earlier says less than what is shown. */
  let asked = 0

  async function loadLists(): Promise<void> {
    const turn = ++asked
    await Promise.all([
      fetchAllOnLessonClassrooms((kind, found) => {
        if (turn === asked) lessons[kind] = found ?? lessons[kind] ?? []
      }),
      fetchReservationList().then(found => {
        if (turn === asked) appointList.value = found ?? appointList.value ?? []
      }),
    ])
  }

  // He will go back to his lesson: the main process reads the session's cookie in advance.
  watch(
    () => courseList.value.some(({ role, version }) => teaches(role) && version === 5),
    isTeaching => isTeaching && after(2000, indexIpc.preloadTeacher),
  )

  return { courseList, appointList, isEmpty, loadLists }
}
