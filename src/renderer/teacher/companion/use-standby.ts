import { useTimers } from '@/renderer/common/use-timers'
import { ref, watch, type Ref } from 'vue'

/** At most this far from a side of the window, in pixels, the logo lies at the edge. */
const edge = 40

interface Bound {
  left: number
  right: number
}

/** At the window's edge, an idle logo is replaced by a figure that peeks in. */
export function useStandby(options: {
  logoBound: Readonly<Ref<Bound>>
  /** The companion is unfolded. */
  lectureAssistantWinVisible: Readonly<Ref<boolean>>
  /** Something is shown beside the logo. */
  isBusy: () => boolean
}) {
  const { logoBound, lectureAssistantWinVisible, isBusy } = options
  const { after } = useTimers()
  const visibleLectureAssistantLogo = ref(true)
  const visibleStandbyMode = ref(false)
  /** The logo has just returned from the edge. */
  const visibleEntryTransition = ref(false)
  let cancelStandby = () => {}
  let cancelTransition = () => {}

  function waitShowStandbyMode(): void {
    cancelStandby()
    const { left, right } = logoBound.value
    const isAtEdge = left <= edge || innerWidth - right <= edge
    if (lectureAssistantWinVisible.value || isBusy() || !isAtEdge) return
    cancelStandby = after(5000, () => {
      visibleStandbyMode.value = true
      visibleLectureAssistantLogo.value = false
    })
  }

  function showLectureAssistantLogo(): void {
    cancelStandby()
    visibleStandbyMode.value = false
    if (visibleLectureAssistantLogo.value) return
    visibleLectureAssistantLogo.value = true
    visibleEntryTransition.value = true
    cancelTransition()
    cancelTransition = after(3000, () => (visibleEntryTransition.value = false))
  }

  watch(isBusy, busy => (busy ? showLectureAssistantLogo() : waitShowStandbyMode()))
  watch(lectureAssistantWinVisible, visible => !visible && waitShowStandbyMode())

  return {
    visibleLectureAssistantLogo,
    visibleStandbyMode,
    visibleEntryTransition,
    waitShowStandbyMode,
    showLectureAssistantLogo,
  }
}
