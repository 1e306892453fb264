import type { Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { until } from '@vueuse/core'

/** Waits for the university, which is read after the lesson. Undefined if there is none or it can't be read. */
export async function universityOfLesson(): Promise<Id | undefined> {
  const { state } = useStore()
  const hasNone = () => Boolean(state.classroom.name) && !state.classroom.pro
  await until(() => Boolean(state.lesson?.universityId) || hasNone()).toBe(true, { timeout: 5000 })
  return state.lesson?.universityId
}
