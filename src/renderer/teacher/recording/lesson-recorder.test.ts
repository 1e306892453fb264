/*
 * Drives a recorder on fake timers, with the bridge, the capture and the encoder mocked, and
 * counts its `recorder-begin` calls as attempts. That count also serves as the push id, so
 * `notify` addresses the latest attempt. Time is advanced by the recorder's own delays: 3 seconds
 * before a restart, 20 after `recover`, and 15 or more for the first arrival.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { LessonRecorder } from './lesson-recorder'

type Notice = 'recorder-failed' | 'recorder-progress'
const { invoke, captureLesson, listeners } = vi.hoisted(() => ({
  invoke: vi.fn(),
  captureLesson: vi.fn(async (_sourceId: string) => ({ microphone: { getTracks: () => [] }, close() {} })),
  listeners: new Map<string, (notice: { pushId: number; reason?: 'failed' }) => void>(),
}))
vi.mock('@/renderer/common/bridge', () => ({
  bridge: {
    invoke,
    on: (channel: string, listener: never) => {
      // One listener for each channel is enough, because a recorder's next attempt waits until the
      // last one has unsubscribed.
      listeners.set(channel, listener)
      return () => listeners.delete(channel)
    },
  },
}))
vi.mock('./capture', () => ({ captureLesson }))
vi.mock('./stored', () => ({ writeStored() {} }))
vi.mock('@/renderer/features/recording/record-webm', () => ({ recordWebm: () => ({ async stop() {} }) }))

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

const begun = () => invoke.mock.calls.filter(([channel]) => channel === 'recorder-begin').length
const notify = (notice: Notice) => listeners.get(notice)?.({ pushId: begun(), reason: 'failed' })
const restart = () => vi.advanceTimersByTimeAsync(3000)

it('gives up after five restarts without success, and leaves a recording alone that gets through', async () => {
  invoke.mockImplementation(async channel => (channel === 'recorder-begin' ? begun() : undefined))
  const recorder = new LessonRecorder({ lessonId: 1, sourceId: 'screen:1' })
  async function failAll(): Promise<number> {
    const before = begun()
    for (let failure = 0; failure < 9; failure++) {
      notify('recorder-failed')
      await restart()
    }
    return begun() - before
  }
  recorder.initRecorder()
  await restart()
  for (let failure = 0; failure < 9; failure++) {
    notify('recorder-progress')
    notify('recorder-failed')
    await restart()
  }
  // Each arrival resets the count of restarts, so nine failures lead to nine restarts after the
  // first attempt.
  expect(begun()).toBe(10)
  notify('recorder-progress')
  // The sixth failure in a row gives up, and the last three find no listener.
  expect(await failAll()).toBe(5)

  recorder.recover()
  await restart()
  // After giving up, the attempt is aborted, so `recover` needs only the restart delay.
  expect(begun()).toBe(16)
  recorder.recover()
  notify('recorder-progress')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(begun()).toBe(16)
  recorder.recover()
  // A running attempt first gets 20 seconds to prove itself, then 3 pass before the restart.
  await vi.advanceTimersByTimeAsync(23_000)
  expect(begun()).toBe(17)
})

it('starts anew if a restart can’t capture the screen, or if nothing arrives', async () => {
  // Empties the calls but keeps the implementation, so push ids count from 1 again.
  invoke.mockClear()
  const recorder = new LessonRecorder({ lessonId: 1, sourceId: 'screen:1' })
  recorder.initRecorder()
  await restart()
  notify('recorder-progress')
  captureLesson.mockRejectedValueOnce(new Error('Could not start video source'))
  notify('recorder-failed')
  await restart()
  // The capture failed before `recorder-begin`, so this restart isn't counted.
  expect(begun()).toBe(1)
  await restart()
  expect(begun()).toBe(2)
  // This is the second restart without success, so 2 × 15 seconds are allowed. With the delay of
  // 3, the next attempt comes after 33.
  await vi.advanceTimersByTimeAsync(32_000)
  expect(begun()).toBe(2)
  await vi.advanceTimersByTimeAsync(1000)
  expect(begun()).toBe(3)
  notify('recorder-progress')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(begun()).toBe(3)
})

it('records another display if the teacher goes on after its own was unplugged', async () => {
  const recorder = new LessonRecorder({ lessonId: 1, sourceId: 'screen:2' })
  for (const [listed, recorded] of [
    [['screen:1', 'screen:2'], 'screen:2'],
    [['screen:1'], 'screen:1'],
  ] as const) {
    // Every channel gets this list, even `recorder-begin`. As a push id it only has to differ from
    // null, since no notice is sent here.
    invoke.mockImplementation(async () => listed.map(id => ({ id })))
    await recorder.replaceLostDisplay()
    recorder.recover()
    await vi.advanceTimersByTimeAsync(23_000)
    expect(captureLesson).toHaveBeenLastCalledWith(recorded)
  }
})
