import { useTimers } from '@/renderer/common/use-timers'
import { computed, reactive } from 'vue'

/** The page's loading overlay. It always disappears after a timeout. */
export function useLoadingOverlay() {
  const { after } = useTimers()
  const reasons = reactive(new Set<symbol>())

  /** Returns a function that hides it early. */
  function showLoading(milliseconds: number): () => void {
    const reason = Symbol('loading')
    reasons.add(reason)
    const hideLoading = () => void reasons.delete(reason)
    after(milliseconds, hideLoading)
    return hideLoading
  }

  return { isLoading: computed(() => reasons.size > 0), showLoading }
}
