import { onScopeDispose } from 'vue'

/** Calls `refresh` now, and again `interval` milliseconds after each call has ended, however it ended. */
export function usePolling(interval: number, refresh: () => Promise<unknown>): void {
  let timer = 0
  let stopped = false

  async function poll() {
    await refresh().catch(() => {})
    if (!stopped) timer = window.setTimeout(() => void poll(), interval)
  }

  void poll()
  onScopeDispose(() => {
    stopped = true
    clearTimeout(timer)
  })
}
