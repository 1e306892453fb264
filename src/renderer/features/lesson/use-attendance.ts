import { useStore } from '@/store'
import { computed } from 'vue'

/** Who of the class is missing. Students may join the class at any time, by the lesson's code. */
export function useAttendance() {
  const { state } = useStore()

  /** Without those who have checked in since the list was fetched. */
  const absentees = computed(() => {
    const present = new Set(state.members.map(({ id }) => String(id)))
    return state.absence?.items.filter(({ id, identityId }) => !present.has(String(identityId ?? id))) ?? []
  })
  const notCheckedInCount = computed(() => {
    if (!state.absence) return Math.max((state.classroom.studentCount ?? 0) - state.members.length, 0)
    const { totalNum, items } = state.absence
    return totalNum - (items.length - absentees.value.length)
  })
  const classSize = computed(() => state.members.length + notCheckedInCount.value)

  return { absentees, notCheckedInCount, classSize }
}
