import { onScopeDispose } from 'vue'

/** Timers that end with the component that set them: a page that was left does nothing any more. */
export function useTimers() {
  const timers = new Set<number>()
  let isOver = false
  onScopeDispose(() => {
    isOver = true
    timers.forEach(window.clearTimeout)
  })

  return {
    /** Returns its own undo. */
    after(milliseconds: number, step: () => void): () => void {
      if (isOver) return () => {}
      const timer = window.setTimeout(() => {
        timers.delete(timer)
        step()
      }, milliseconds)
      timers.add(timer)
      return () => {
        timers.delete(timer)
        window.clearTimeout(timer)
      }
    },
  }
}
