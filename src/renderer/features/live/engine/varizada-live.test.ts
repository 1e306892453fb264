// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest'
import { VarizadaLive } from './varizada-live'

/**
 * Mock factories run before the imports, so what they use must be hoisted too. The three device
 * queries stand for three outcomes: `getVideoDevices` never answers, `getCurrentVideoDevice`
 * answers at once and `getAudioRecordingDevices` throws.
 */
const engine = vi.hoisted(() => ({
  on: vi.fn(),
  removeAllListeners: vi.fn(),
  getVideoDevices: vi.fn(),
  getCurrentVideoDevice: (answer: (device: object) => void) => answer({ device_id: 'usb' }),
  getAudioRecordingDevices: () => {
    throw new Error('no driver')
  },
}))
const destroy = vi.hoisted(() => vi.fn())
vi.mock('./engine-factory', () => ({ engineFactory: { sharedInstance: () => engine, destroy } }))
afterEach(() => void vi.useRealTimers())

it('ends each device query by itself: answered, failed or timed out', async () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const live = new VarizadaLive({ channelId: '7' })
  const silent = vi.fn()
  void live.getVideoDevices().then(silent)
  expect(await live.getCurrentVideoDevice()).toEqual({ device_id: 'usb' })
  expect(await live.getAudioRecordingDevices()).toEqual([])
  // The awaits above do not move the fake clock, so the query's 15,000 ms run out exactly with the
  // last millisecond below.
  await vi.advanceTimersByTimeAsync(14_999)
  expect(silent).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(silent).toHaveBeenCalledWith([])
})

it('does not let a wrapper that is destroyed twice end the engine of the next live', () => {
  const first = new VarizadaLive({ channelId: '7' })
  first.destroy()
  new VarizadaLive({ channelId: '7' })
  // By now the first wrapper has let go of its engine, so this call must not reach the factory,
  // which both wrappers share.
  first.destroy()
  expect(destroy).toHaveBeenCalledOnce()
})
