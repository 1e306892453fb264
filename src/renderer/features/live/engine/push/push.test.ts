/*
 * Drives a `Push` through connecting, running, recovering and failing, without ffmpeg or a
 * network. The mocked bridge remembers the running push and its listeners, through which the tests
 * play the main process's notices. Time moves only when a test advances the fake clock, so delays
 * and deadlines can be checked exactly.
 */
import type { PushFailure } from '@/shared/channels/live-push'
import { PushStreamError as Errors, PushStreamState as States } from '@/shared/live-engine'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { Push } from './push'

/** The main process's side: the push that runs, and the page's listeners. */
const main = vi.hoisted(() => ({ pushId: 0, listeners: new Map<string, (notice: object) => void>() }))
// Vitest lifts this mock above the imports, so `main` has to be hoisted as well.
vi.mock('@/renderer/common/bridge', () => ({
  bridge: {
    send(channel: string, { pushId }: { pushId: number }) {
      // Zero stands for no running push, as in `Push` itself.
      main.pushId = channel === 'live-push-end' ? 0 : pushId
    },
    on(channel: string, listener: (notice: object) => void) {
      main.listeners.set(channel, listener)
      return () => main.listeners.delete(channel)
    },
  },
}))

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(() => void vi.useRealTimers())

function start() {
  const reports = { onState: vi.fn(), onStats: vi.fn(), onQuality: vi.fn() }
  // This stream sends no pieces, so the usual delay is first set by a progress notice.
  const openStream = () => ({ addPicture() {}, close() {}, sentPictures: 0 })
  return { push: new Push('rtmp://host/live/a', { openStream, ...reports }), ...reports }
}

/**
 * The given figures come last and can replace even the push id, to imitate a notice for another
 * push.
 */
const progress = (figures: object = {}) =>
  main.listeners.get('live-push-progress')?.({
    pushId: main.pushId,
    frames: 1,
    bytes: 0,
    time: 100,
    ...figures,
  })

/** Each attempt of this time fails at once. */
function failFor(seconds: number, reason: PushFailure): void {
  for (let second = 0; second < seconds; second++) {
    // A retry takes two seconds, so every second pass finds no push and only lets time go by.
    if (main.pushId) main.listeners.get('live-push-failed')?.({ pushId: main.pushId, reason })
    vi.advanceTimersByTime(1000)
  }
}

const running = [States.RUNNING, Errors.OK]

it('runs only once its own frames go out, and takes its statistics from them', () => {
  const { onState, onStats, onQuality } = start()
  progress({ frames: 0 })
  progress({ pushId: main.pushId + 1 })
  expect(onState).not.toHaveBeenCalled()
  progress({ frames: 5, bytes: 50_000, time: 400 })
  vi.advanceTimersByTime(2000)
  progress({ frames: 35, bytes: 300_000, time: 2400 })
  expect(onState.mock.calls).toEqual([running])
  // Between the two reports lie 2000 ms, 250,000 bytes and 30 frames, hence 1000 kbit/s and 15
  // frames per second.
  expect(onStats.mock.calls).toEqual([[{ duration: 2, tx_kbitrate: 1000, tx_frame_rate: 15 }]])
  expect(onQuality.mock.calls).toEqual([[1]])
})

it('lowers the quality at once and raises it slowly, and holds pictures back while the stream is late', () => {
  const { push } = start()
  let time = 1000
  function after(milliseconds: number, sent: number) {
    vi.advanceTimersByTime(milliseconds)
    progress({ time: (time += sent) })
    return push.quality
  }
  progress({ time })
  // The stream falls 1200 ms behind, past two steps, so the quality goes from 1 to 3. It then
  // catches up to 100 ms, but too soon after the change for a rise.
  expect([after(2000, 800), after(500, 1000), after(500, 1100)]).toEqual([3, 3, 3])
  // Each rise is a single step and needs five seconds since the last change, which the middle
  // report does not have.
  expect([after(5000, 5000), after(500, 500), after(5000, 5000)]).toEqual([2, 2, 1])
  expect(push.stream).toBeDefined()
  // The lag grows from 100 to 4100 ms, beyond the limit for pictures, until the next report makes
  // up for it.
  vi.advanceTimersByTime(4000)
  expect(push.stream).toBeUndefined()
  after(0, 4000)
  expect(push.stream).toBeDefined()
})

it('reports a refusal once, keeps trying, and leaves nothing behind when it is stopped', () => {
  const { push, onState } = start()
  // This stays below the 60 seconds allowed for a first connection, so no failure is reported yet.
  failFor(31, 'refused')
  push.stop()
  expect(onState.mock.calls).toEqual([[States.RECOVERING, Errors.BAD_NAME]])
  expect([main.pushId, main.listeners.size, vi.getTimerCount()]).toEqual([0, 0, 0])
})

it('recovers from a short break, and fails after a long one whatever the receiver then says', () => {
  const { onState } = start()
  progress()
  failFor(6, 'network')
  progress()
  // The recovery must have cleared the deadline of ten seconds, or the push would fail during this
  // wait.
  vi.advanceTimersByTime(120_000)
  // The refusal counts as a network error because the push has run before.
  failFor(11, 'refused')
  const recovering = [States.RECOVERING, Errors.NET_CONNECT]
  expect(onState.mock.calls).toEqual([
    running,
    recovering,
    running,
    recovering,
    [States.FAILED, Errors.NET_CONNECT],
  ])
  expect([main.pushId, vi.getTimerCount()]).toEqual([0, 0])
})

// A process that cannot start is not retried, so no recovering state comes first.
it('fails at once without ffmpeg', () => {
  const { onState } = start()
  failFor(1, 'not-started')
  expect(onState.mock.calls).toEqual([[States.FAILED, Errors.FAILED]])
})
