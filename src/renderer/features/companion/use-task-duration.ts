import { onScopeDispose, ref } from 'vue'

/** How long a study task has been running, in seconds. */
export function useTaskDuration() {
  const duration = ref(0)
  let timer = 0

  /** Counts on from `base`, which comes from the service's clock. */
  function handleDuration(base: number, started = Date.now()): void {
    handleEndTimer()
    duration.value = base
    timer = window.setInterval(() => {
      duration.value = base + Math.round((Date.now() - started) / 1000)
    }, 1000)
  }

  const handleEndTimer = () => window.clearInterval(timer)
  onScopeDispose(handleEndTimer)

  return { duration, handleDuration, handleEndTimer }
}
