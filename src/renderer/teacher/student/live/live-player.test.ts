// @vitest-environment jsdom
import { API } from '@/renderer/common/api'
import { connectStore, useStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick, ref, type EffectScope } from 'vue'
import './flv-kernel'
import { useLivePlayer } from './use-live-player'

/** The FLV library's players, oldest first. Each is one connection. */
const players = vi.hoisted(() => [] as { on: Record<string, () => void>; isOpen: boolean }[])
/**
 * `vi.mock` factories run before the rest of the module, so the functions they hand out have to be
 * hoisted as well.
 */
const [callService, toast] = vi.hoisted(() => [vi.fn(), vi.fn()])
vi.mock('@/renderer/common/bridge', () => ({ bridge: {} }))
vi.mock('@/renderer/common/call-service', () => ({ callService }))
vi.mock('@/renderer/ui/use-toast', () => ({ useToast: () => toast }))
vi.mock('mpegts.js', () => ({
  default: {
    LoggingControl: { applyConfig() {} },
    getFeatureList: () => ({ mseLivePlayback: true }),
    Events: { ERROR: 'error', LOADING_COMPLETE: 'complete', MEDIA_INFO: 'media' },
    createPlayer() {
      const player = { on: {} as Record<string, () => void>, isOpen: true }
      players.push(player)
      return {
        // Handlers are kept by event name, so that a test can raise a library event by calling
        // one.
        on: (name: string, handler: () => void) => (player.on[name] = handler),
        destroy: () => (player.isOpen = false),
        attachMediaElement() {},
        load() {},
      }
    },
  },
}))
await connectStore(inMemoryPage(createMasterStore()).bridge)
vi.useFakeTimers()

const { state, dispatch } = useStore()
/**
 * jsdom does not implement playback, so `play` and `pause` are replaced. The id is what
 * `playerElement` looks for.
 */
const element = Object.assign(document.createElement('audio'), { id: 'player', play: vi.fn(), pause() {} })
document.body.append(element)
const fire = (...names: string[]) => names.forEach(name => element.dispatchEvent(new Event(name)))
/**
 * Picks the payloads, the third argument, of the calls to one path.
 */
const posts = (path: string) => callService.mock.calls.filter(call => call[1] === path).map(call => call[2])
const open = () => players.filter(({ isOpen }) => isOpen)
let scope: EffectScope

async function setPlayState(playState: 0 | 1): Promise<void> {
  dispatch('student/setPlayState', playState)
  // The tick lets watchers of the store run, and the wait lets the lazily imported kernel create
  // its player.
  await nextTick()
  await vi.dynamicImportSettled()
}

function playFor(seconds: number): void {
  // Runs once more than `seconds`: 10 gives 11 time updates and moves the clock by 11 s.
  for (let second = 0; second <= seconds; second++) {
    fire('timeupdate')
    vi.advanceTimersByTime(1000)
  }
}

beforeEach(async () => {
  vi.clearAllMocks()
  element.play.mockResolvedValue(undefined)
  // Emptied in place, because the mocked library holds on to this same array.
  players.length = 0
  dispatch('student/stuReset')
  dispatch('student/setLiveURL', 'https://play.example/a.flv')
  dispatch('student/setLiveType', 2)
  scope = effectScope()
  scope.run(() => useLivePlayer({ isLive: ref(true), liveStatusTips: ref('') }))
  await setPlayState(1)
})
// Ends the player with its watchers, so that nothing reaches into the next test.
afterEach(() => scope.stop())

it('reconnects ten times, 3 s apart, counted anew once media arrives, and then closes', async () => {
  function fail(times: number): void {
    for (let n = 0; n < times; n++) {
      const count = players.length
      // The first failure of a run is a response that ended and the others are errors, since both
      // must reconnect.
      players.at(-1)!.on[n ? 'error' : 'complete']!()
      vi.advanceTimersByTime(2999)
      expect(players).toHaveLength(count)
      vi.advanceTimersByTime(1)
    }
  }
  // The first player and 7 replacements make 8. Media then resets the count, and 10 more failures
  // make 18.
  fail(7)
  players.at(-1)!.on['media']!()
  fail(10)
  expect([players.length, state.student.playState]).toEqual([18, 1])
  // The eleventh failure in a row gets no replacement and closes the player.
  fail(1)
  await nextTick()
  expect([players.length, state.student.playState, open().length]).toEqual([18, 0, 0])
})

it('posts one quality event of a type in ten minutes', () => {
  fire('waiting', 'stalled', 'waiting')
  // At 599 s a repeated `stalled` is still dropped. One second later the ten minutes are over and
  // it is posted.
  vi.advanceTimersByTime(599_000)
  fire('stalled')
  vi.advanceTimersByTime(1000)
  fire('stalled')
  expect(posts(API.student.log_unified).map(({ data }) => data.et)).toEqual(['waiting', 'stalled', 'stalled'])
})

it('stays closed when it is closed while it connects, with a replacement pending', async () => {
  fire('error')
  await setPlayState(0)
  // The abort has removed the `canplay` listener, so this late event must not start playback.
  fire('canplay')
  // Long enough for a replacement that was still pending to show up as a second player.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(element.play).not.toHaveBeenCalled()
  expect([players.length, state.student.playState, open().length]).toEqual([1, 0, 0])
})

// Four `waiting` events a second apart replace the player, but not with a `stalled` among them or
// with 5 s between them. A single `error` is enough.
it.each([
  { events: 'waiting waiting waiting waiting', pause: 1000, replaced: true },
  { events: 'waiting waiting stalled waiting waiting', pause: 1000, replaced: false },
  { events: 'waiting waiting waiting waiting', pause: 5000, replaced: false },
  { events: 'error', pause: 0, replaced: true },
])('replaces a player that keeps stalling: %o', async ({ events, pause, replaced }) => {
  for (const name of events.split(' ')) {
    fire(name)
    vi.advanceTimersByTime(pause)
  }
  vi.advanceTimersByTime(3500)
  await vi.dynamicImportSettled()
  // One open player in both cases also shows that the replaced one was destroyed.
  expect([players.length, open().length]).toEqual([replaced ? 2 : 1, 1])
})

it.each([
  { definition: 1, progress: false, toasts: 1 },
  { definition: 1, progress: true, toasts: 0 },
  { definition: 0, progress: false, toasts: 0 },
])('suggests a lower definition after a long stall: %o', ({ definition, progress, toasts }) => {
  dispatch('student/setHasDefinition', true)
  dispatch('student/setCurrDefinition', definition)
  // The stall listeners are added 5 s after the start, so an earlier `waiting` would go unnoticed.
  vi.advanceTimersByTime(5000)
  // Progress right after the stall cancels the pending suggestion.
  fire('waiting', ...(progress ? ['timeupdate'] : []))
  vi.advanceTimersByTime(10_000)
  expect(toast).toHaveBeenCalledTimes(toasts)
})

// The rows fit one beat per 20 s: 170 s give eight, six sent as a full batch and two at the stop.
it.each([
  { seconds: 130, batches: [6] },
  { seconds: 50, batches: [2] },
  { seconds: 170, batches: [6, 2] },
  { seconds: 10, batches: [] },
])('posts heartbeats in batches, and the rest at the stop: %o', async ({ seconds, batches }) => {
  playFor(seconds)
  await setPlayState(0)
  // Time updates after the stop must add no batch.
  playFor(130)
  expect(posts(API.student.heartbeat).map(({ heart_data }) => heart_data.length)).toEqual(batches)
})

it('sends heartbeats from a meeting by the clock', async () => {
  await setPlayState(0)
  dispatch('student/setHasJoined', true)
  await nextTick()
  // No media event is fired here, so the six beats can come only from timers.
  vi.advanceTimersByTime(121_000)
  expect(posts(API.student.heartbeat)[0].heart_data).toMatchObject(
    Array(6).fill({ n: 'varizada_rtmp', v: 1 }),
  )
})
