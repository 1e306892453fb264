// @vitest-environment jsdom
import { callService } from '@/renderer/common/call-service'
import { RecordMode } from '@/shared/director-constants'
import { connectStore, useStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { captureLessonWindow } from './capture-window'
import { useRecordCommands } from './use-record-commands'

/** The main process: what it was told, and its notices. */
const main = vi.hoisted(() => ({
  events: [] as string[],
  lastId: 0,
  listeners: new Map<string, (notice?: unknown) => void>(),
}))
// Stands in for the main process. Each begin gets the next id, counted from 1, and events are
// logged in order.
vi.mock('@/renderer/common/bridge', () => ({
  bridge: {
    on: (name: string, listener: () => void) => (main.listeners.set(name, listener), () => {}),
    invoke: async () => (main.events.push(`begin ${++main.lastId}`), main.lastId),
    // Every channel is logged as an end. That works for the recorder because its fake encoder
    // below never delivers a piece.
    send: (_channel: string, { recordingId }: { recordingId: number }) =>
      main.events.push(`end ${recordingId}`),
  },
}))
vi.mock('@/renderer/features/recording/record-webm', () => ({
  // The state is fixed at "recording", so a pause passes the recorder's check whenever a take
  // exists.
  recordWebm: () => ({ recorder: { state: 'recording', pause: () => main.events.push('pause') }, stop() {} }),
}))
vi.mock('@/renderer/common/call-service')
vi.mock('@/renderer/ui/i18n', () => ({ useI18n: () => ({ t: (key: string) => key }) }))
vi.mock('@/renderer/ui/use-toast', () => ({ useToast: () => () => {} }))
vi.mock('./capture-window')

await connectStore(inMemoryPage(createMasterStore()).bridge)
const { state, dispatch } = useStore()
const service = vi.mocked(callService as (method: string, address: string) => Promise<object>)
/**
 * Reduces each requested address to its last segment.
 */
const calls = () => service.mock.calls.map(([, address]) => address.split('/').at(-1))
const unreachable = { ok: false, reason: 'network' }
let scope = effectScope()

/**
 * Fires the listener without awaiting its work; even a wait of 0 lets pending promises run.
 */
async function command(name: string, thenWait = 0): Promise<void> {
  main.listeners.get(`${name}-record-lesson`)!()
  await vi.advanceTimersByTimeAsync(thenWait)
}

/**
 * Reports the newest recording as failed, since the recorder ignores notices with the id of an
 * earlier one.
 */
async function failPush(thenWait: number): Promise<void> {
  main.listeners.get('director-push-failed')!({ recordingId: main.lastId })
  await vi.advanceTimersByTimeAsync(thenWait)
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // The listeners stay in the map, and the next page's replace them by name.
  Object.assign(main, { events: [], lastId: 0 })
  service.mockReset().mockResolvedValue({ ok: true, data: { liveId: 7, rtmpUrl: 'rtmp://live' } })
  vi.mocked(captureLessonWindow).mockResolvedValue({ stream: {} as MediaStream, stopStream() {} })
  dispatch('director/setSetting', { mode: RecordMode.LIVE })
  // Set to true on purpose, as left over from an earlier page; the first test expects it to be
  // cleared.
  dispatch('director/setRecordSourceActive', true)
  scope = effectScope()
  // The scope takes the place of a component, so that stopping it disposes of what the commands
  // set up.
  scope.run(() => useRecordCommands(Promise.resolve(true)))
})
afterEach(() => {
  scope.stop()
  vi.useRealTimers()
})

it('does not show as running what ended with the page before', async () => {
  await vi.advanceTimersByTimeAsync(0)
  expect(state.director.recordSourceActive).toBe(false)
})

// Failures 1 to 5 each lead to a restart, which gives recordings 2 to 6. The sixth finds the count
// at its limit of 5, so recording 6 is not ended. The second start must neither begin another
// recording nor ask for another address.
it('restarts a failed push after 3 s into a new file, and after the sixth failure records on and reports it', async () => {
  await command('start')
  await command('start')
  // One millisecond short of the restart delay.
  await failPush(2999)
  expect(main.events).toEqual(['begin 1', 'end 1'])
  await vi.advanceTimersByTimeAsync(1)
  for (let failure = 2; failure <= 6; failure++) await failPush(3000)
  expect(main.events.slice(-2)).toEqual(['end 5', 'begin 6'])
  await vi.advanceTimersByTimeAsync(5000)
  expect(state.director.recordSourceActive).toBe(false)

  await command('end')
  expect(main.events.at(-1)).toBe('end 6')
  expect(calls()).toEqual(['create-rtmp', 'stop-live'])
})

// Each push lasts 600 s, beyond the 60 s that reset the count. Eight breaks thus all lead to a
// restart, although only five in a row are allowed: 1 + 8 = 9 recordings.
it('counts breaks in a row, not those of an evening', async () => {
  await command('start')
  for (let evening = 0; evening < 8; evening++) {
    await vi.advanceTimersByTimeAsync(600_000)
    await failPush(3000)
  }
  expect(main.events.at(-1)).toBe('begin 9')
})

// The first restart fails at 3 s and the second succeeds at 6 s, which uses two of the five. The
// next break leaves three, hence exactly three captures although a full minute passes.
it('captures again if that fails after a broken push, as one of its five restarts', async () => {
  await command('start')
  const capture = vi.mocked(captureLessonWindow).mockRejectedValueOnce(new Error('busy'))
  await failPush(6000)
  expect(main.events).toEqual(['begin 1', 'end 1', 'begin 2'])

  capture.mockClear().mockRejectedValue(new Error('busy'))
  await failPush(60_000)
  expect(capture).toHaveBeenCalledTimes(3)
})

// A stall only hides the recording. The take goes on, so the status returns without a restart.
it('does not show a push as running while its network is dead', async () => {
  await command('start')
  for (const isStalled of [true, false]) {
    main.listeners.get('director-push-stalled')!({ recordingId: 1, isStalled })
    await vi.advanceTimersByTimeAsync(5000)
    expect(state.director.recordSourceActive).toBe(!isStalled)
  }
})

// The end comes 1 s into the 3 s delay and must cancel the timer. The take had already ended with
// the failure, so it is not ended twice.
it('does not restart a push that was ended meanwhile', async () => {
  await command('start')
  await failPush(1000)
  await command('end', 10_000)
  expect(main.events).toEqual(['begin 1', 'end 1'])
})

// Two failed requests put the start off to 6 s and use two of the three retries. The second start
// therefore makes its first request and one retry, then begins nothing.
it('waits for the retries of the push address, three in the life of the page', async () => {
  service.mockResolvedValueOnce(unreachable).mockResolvedValueOnce(unreachable)
  await command('start', 5999)
  expect(main.events).toEqual([])
  await vi.advanceTimersByTimeAsync(1)
  expect(main.events).toEqual(['begin 1'])

  await command('end')
  service.mockReset().mockResolvedValue(unreachable)
  await command('start', 60_000)
  expect(calls()).toEqual(['create-rtmp', 'create-rtmp'])
  expect(main.events).toEqual(['begin 1', 'end 1'])
})

// With no address received, nothing is begun, and no live stream has to be stopped.
it('cancels those retries at the end', async () => {
  service.mockResolvedValueOnce(unreachable)
  await command('start', 1000)
  await command('end', 10_000)
  expect(calls()).toEqual(['create-rtmp'])
  expect(main.events).toEqual([])
})

// The failed start must not block the next one, which comes without an end in between.
it('reports a start that captured nothing, and accepts the next', async () => {
  await command('start')
  await command('end')
  vi.mocked(captureLessonWindow).mockRejectedValueOnce(new Error('refused'))
  await command('start', 6000)
  expect(state.director.recordSourceActive).toBe(false)
  await command('start')
  expect(state.director.recordSourceActive).toBe(true)
})

// The start is not awaited, so the pause arrives before there is a take. The recorder's queue
// holds it back until the capture is running; otherwise it would find nothing to pause. This mode
// asks for no push address.
it('pauses a recording whose capture was still starting', async () => {
  dispatch('director/setSetting', { mode: RecordMode.RECORD })
  void command('start')
  await command('pause')
  expect(main.events).toEqual(['begin 1', 'pause'])
  expect(calls()).toEqual([])
})
