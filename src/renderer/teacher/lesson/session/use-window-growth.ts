import { indexIpc } from '@/renderer/common/index-ipc'
import { useTimers } from '@/renderer/common/use-timers'
import { useEventListener } from '@vueuse/core'
import { ref, type Ref } from 'vue'

/** Long enough for an empty frame to reach the screen. */
const clearingTime = 80
const longestWait = 700

/**
 * Lets the window grow to the lesson's size. A window shows its last frame in the corner until it has been
 * painted anew, so the page stays invisible while the returned flag is true.
 */
export function useWindowGrowth(): Ref<boolean> {
  const isGrowing = ref(innerWidth < screen.availWidth)
  if (!isGrowing.value) {
    indexIpc.sendStartCourse()
    return isGrowing
  }
  const { after } = useTimers()
  const reveal = () => (isGrowing.value = false)
  after(clearingTime, () => indexIpc.sendStartCourse())
  after(longestWait, reveal)
  useEventListener(window, 'resize', reveal, { once: true })
  return isGrowing
}
