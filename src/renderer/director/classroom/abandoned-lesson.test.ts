// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { endAbandonedLesson, stopEnding } from './abandoned-lesson'

const replies = vi.hoisted((): ((ok: boolean) => void)[] => [])
vi.mock('@/renderer/common/call-service', () => ({
  callService: () =>
    new Promise(resolve => replies.push(ok => resolve(ok ? { ok } : { ok, isTemporary: true }))),
}))

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('ends a scheme’s lesson until the service answers, but never the one of its next start', async () => {
  endAbandonedLesson(7)
  replies[0]!(false)
  await vi.advanceTimersByTimeAsync(3000)
  expect(replies).toHaveLength(2)

  const hasStarted = vi.fn()
  void stopEnding(7).then(hasStarted)
  await vi.advanceTimersByTimeAsync(1000)
  expect(hasStarted).not.toHaveBeenCalled()
  replies[1]!(false)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(hasStarted).toHaveBeenCalled()
  expect(replies).toHaveLength(2)
})
