import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useStore } from '@/store'

/** Reads who has not checked in. Resolves with false if that fails. */
export function useAbsence(): () => Promise<boolean> {
  const { whileInLesson } = useLessonSession()
  const { dispatch } = useStore()

  return async () => {
    const { ok, data } = await whileInLesson(callService('GET', API.teacher.get_uncheckin_list))
    if (data) dispatch('setAbsence', { totalNum: data.totalNum ?? 0, items: data.items ?? [] })
    return ok
  }
}
