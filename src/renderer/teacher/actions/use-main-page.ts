import { useTimers } from '@/renderer/common/use-timers'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { foldMeeting } from '@/renderer/features/meeting/layouts/layout-choice'
import { useStore } from '@/store'
import { watch } from 'vue'
import { useRouter } from 'vue-router'

/** Clears what covers the lesson page, before a tool opens. */
export function useMainPage() {
  const { state, dispatch } = useStore()
  const router = useRouter()
  const { after } = useTimers()
  const { lessonId } = useLessonSession()
  const isOnMainPage = () => router.currentRoute.value.name === 'teacher'
  const historyPosition = () => Number(router.options.history.state.position)
  /** Unknown after a reload under another page. */
  let mainPosition: number | undefined
  let cancelBack = () => {}

  watch(router.currentRoute, () => isOnMainPage() && (mainPosition = historyPosition()), { immediate: true })

  /** Several may be open, such as a post over the list of posts. */
  function closePages(): void {
    if (isOnMainPage()) return
    const steps = historyPosition() - (mainPosition ?? Infinity)
    if (steps > 0) router.go(-steps)
    else void router.replace({ name: 'teacher', query: { id: lessonId.value } })
  }

  function backToMainPage(): void {
    foldMeeting()
    // Going back twice would leave the lesson.
    cancelBack()
    if (!isOnMainPage()) cancelBack = after(100, closePages)
  }

  /** Pages and the roll call would stay in front of a new document. */
  function uncoverSlides(): void {
    if (state.visibleRollcall) dispatch('setVisibleRollcall', false)
    backToMainPage()
  }

  return { backToMainPage, uncoverSlides }
}
