import { indexIpc } from '@/renderer/common/index-ipc'
import { useTimers } from '@/renderer/common/use-timers'
import type { LessonSession } from '@/renderer/features/lesson/lesson-session'
import { AddinStatusMap } from '@/shared/constants'
import { useStore } from '@/store'
import { useEventListener } from '@vueuse/core'
import { computed, ref, watch, type ComputedRef, type Ref } from 'vue'
import { useRoute } from 'vue-router'

/** Long enough for a plain frame to reach the screen. */
const clearingTime = 80
const longestGrowth = 1500
/** After this time the lesson is shown even if it is still loading. */
const longestLoad = 8000
/** From the lesson's start to the beginning of the presentation program's show. */
const longestWaitForShow = 5000

/** Lets the window grow to the lesson's size. Until it has been painted anew, it shows its last frame in the corner. */
function useWindowGrowth(): Ref<boolean> {
  const isGrowing = ref(innerWidth < screen.availWidth)
  if (!isGrowing.value) {
    indexIpc.sendStartCourse()
    return isGrowing
  }
  const { after } = useTimers()
  const reveal = () => (isGrowing.value = false)
  after(clearingTime, () => indexIpc.sendStartCourse())
  after(longestGrowth, reveal)
  useEventListener(window, 'resize', reveal, { once: true })
  return isGrowing
}

/**
 * The page is a plain surface while the returned flag is true: until the window has grown, the lesson has loaded, and the
 * show has begun that a lesson from the presentation program starts.
 */
export function useOpening({ onReady }: LessonSession): ComputedRef<boolean> {
  const { state } = useStore()
  const { after } = useTimers()
  const isGrowing = useWindowGrowth()
  const startsShow = useRoute().query.from === 'addin' && state.allPresentation.currPath !== ''

  const isLoading = ref(true)
  const reveal = () => (isLoading.value = false)
  let cancelReveal = after(longestLoad, reveal)
  onReady(() => {
    cancelReveal()
    if (startsShow) cancelReveal = after(longestWaitForShow, reveal)
    else reveal()
  })
  // The show has begun, or there will be none.
  watch(
    () => state.addinStatus,
    (_status, before) => before === AddinStatusMap.QR && reveal(),
  )
  // A teacher who doesn't want to wait gets at the bar.
  useEventListener(window, 'pointerdown', reveal)
  return computed(() => isGrowing.value || (isLoading.value && !state.visibleAddin))
}
