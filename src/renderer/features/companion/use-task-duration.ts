import { onScopeDispose, ref } from 'vue'

/** Such as 01:05, or 01:02:05 from an hour on. */
export function formatDuration(seconds: number): string {
  const whole = Math.floor(seconds)
  const parts = [Math.floor((whole % 3600) / 60), whole % 60]
  if (whole >= 3600) parts.unshift(Math.floor(whole / 3600))
  return parts.map(part => String(part).padStart(2, '0')).join(':')
}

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

  return { duration, formatDuration, handleDuration, handleEndTimer }
}
