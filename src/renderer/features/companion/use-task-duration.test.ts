/*
 * Runs the counter on fake time inside an effect scope, which gives its disposal hook a place to
 * register. Stubbing `window` suffices because the counter looks up the interval functions at each
 * call.
 */
import { expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { useTaskDuration } from './use-task-duration'

it('counts on from the service’s time until it is stopped', () => {
  vi.useFakeTimers()
  vi.stubGlobal('window', globalThis)
  const scope = effectScope()
  const { duration, handleDuration, handleEndTimer } = scope.run(useTaskDuration)!
  handleDuration(100)
  vi.advanceTimersByTime(3000)
  expect(duration.value).toBe(103)
  handleDuration(5)
  handleEndTimer()
  vi.advanceTimersByTime(3000)
  expect(duration.value).toBe(5)
  scope.stop()
  vi.useRealTimers()
})
