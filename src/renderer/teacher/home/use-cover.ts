import { useTimers } from '@/renderer/common/use-timers'
import { computed, reactive } from 'vue'

/** The page's loading overlay. It always disappears after a timeout. */
export function useCover() {
  const { after } = useTimers()
  const reasons = reactive(new Set<symbol>())

  /** Returns its own undo. */
  function cover(milliseconds: number): () => void {
    const reason = Symbol('cover')
    reasons.add(reason)
    const uncover = () => void reasons.delete(reason)
    after(milliseconds, uncover)
    return uncover
  }

  return { isCovered: computed(() => reasons.size > 0), cover }
}
