import { onScopeDispose } from 'vue'

/** Timers that are cancelled when their component unmounts. */
export function useTimers() {
  const timers = new Set<number>()
  let isOver = false
  onScopeDispose(() => {
    isOver = true
    timers.forEach(window.clearTimeout)
  })

  return {
    /** Returns a function that cancels the timer. */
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
