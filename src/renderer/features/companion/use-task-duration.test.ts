import { expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { formatDuration, useTaskDuration } from './use-task-duration'

it('formats a running time', () => {
  expect([0, 59.9, 65, 3599, 3725, 360_000].map(formatDuration)).toEqual([
    '00:00',
    '00:59',
    '01:05',
    '59:59',
    '01:02:05',
    '100:00:00',
  ])
})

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
