import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { LessonRecorder } from './lesson-recorder'

const { invoke, listeners } = vi.hoisted(() => ({
  invoke: vi.fn(),
  listeners: new Set<(failure: { pushId: number; reason: 'failed' }) => void>(),
}))
vi.mock('@/renderer/common/bridge', () => ({
  bridge: {
    invoke,
    on: (_channel: string, listener: never) => {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
  },
}))
vi.mock('./capture', () => ({
  captureLesson: async () => ({ microphone: { getTracks: () => [] }, close() {} }),
}))
vi.mock('@/renderer/features/recording/record-webm', () => ({ recordWebm: () => ({ async stop() {} }) }))

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

const begun = () => invoke.mock.calls.filter(([channel]) => channel === 'recorder-begin').length
const restart = () => vi.advanceTimersByTimeAsync(3000)
async function fail(): Promise<void> {
  for (const listener of listeners) listener({ pushId: begun(), reason: 'failed' })
  await restart()
}

it('restarts five times after failures, not counting those before the network came back', async () => {
  invoke.mockImplementation(async channel => (channel === 'recorder-begin' ? begun() : undefined))
  const recorder = new LessonRecorder({ lessonId: 1, sourceId: 'screen:1' })
  recorder.initRecorder()
  await restart()
  for (let cut = 0; cut < 6; cut++) {
    recorder.recover()
    await restart()
  }
  expect(begun()).toBe(7)
  for (let failure = 0; failure < 7; failure++) await fail()
  expect(begun()).toBe(11)
})
