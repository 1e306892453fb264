// @vitest-environment jsdom
import type { MessageHandlers } from '@/renderer/features/lesson/use-lesson-socket'
import { useLeftLive } from '@/renderer/features/live/left-live'
import { connectStore, useStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { mount } from '@vue/test-utils'
import { expect, it, onTestFinished, vi } from 'vitest'
import { ref } from 'vue'
import { provideOnAir } from '../common/on-air'
import { useLiveActions } from './use-live-actions'

/**
 * Filled when the mounted component calls onMessages. The tests then call the handlers directly,
 * in place of the socket.
 */
let handlers: MessageHandlers
vi.mock('@/renderer/common/bridge', () => ({ bridge: { send() {}, on: () => () => {} } }))
/** What the service tells of the live that it is asked for: null if that is over. */
let info: object | Promise<object> | null = {}
// Reads `info` anew at each call and awaits it, so a test can change the answer between calls, or
// hold it back with a promise.
vi.mock('@/renderer/common/call-service', () => ({
  callService: async () => ({ ok: true, data: await info }),
}))
vi.mock('@/renderer/features/lesson/lesson-session', () => ({
  useLessonSession: () => ({
    lessonId: ref(5),
    onMessages: (added: MessageHandlers) => (handlers = added),
    // Makes the call once, without repeating it.
    untilAnswered: (call: () => unknown) => call(),
  }),
}))
// All tests share this store, which is why `start` resets the fields they depend on.
await connectStore(inMemoryPage(createMasterStore()).bridge)

/** A lesson in which nothing is on air yet. */
async function start(lesson: { hasLiveCaster?: boolean } = {}) {
  const { state, dispatch } = useStore()
  dispatch('setEnablePushUrlLive', false)
  dispatch('setLesson', { lessonId: 5, ...lesson })
  // The component must mount on the reset state, so this waits until the store shows it.
  await vi.waitFor(() => expect(state).toMatchObject({ lesson, enablePushUrlLive: false }))
  let used!: { onAir: ReturnType<typeof provideOnAir>; actions: ReturnType<typeof useLiveActions> }
  const page = mount({
    setup() {
      // The order matters: useLiveActions looks up what provideOnAir has provided in the same
      // component.
      used = { onAir: provideOnAir({ onLeave() {} }), actions: useLiveActions() }
      return () => null
    },
  })
  // Otherwise the watchers of one test would still react in the next.
  onTestFinished(() => page.unmount())
  return used
}

// A row without `shown` expects nothing on air. In the third, the live told of is 7 and so is the
// teacher's own, so it is not taken for an outside one; in the fourth, hasLiveCaster rules it out.
it.each([
  { tells: 'an outside live, which a colleague has begun', told: 7, shown: 'outside' },
  { tells: 'an outside live, of which the service does not tell', stored: 7, shown: 'outside' },
  { tells: 'what a crash has cut off', told: 7, own: 7 },
  { tells: 'the director', told: 7, hasLiveCaster: true },
])(
  'whoever enters the lesson can end an outside live: $tells',
  async ({ told, stored, own, shown, ...lesson }) => {
    const left = (liveId?: number) => (liveId ? { lessonId: 5, liveId } : null)
    useLeftLive('PushUrlLive').value = left(stored)
    useLeftLive('OpenLive').value = left(own)
    const { onAir } = await start(lesson)

    void handlers.hello!({ op: 'hello', liveid: told })
    // The handler does not return its promise, so pending work must settle before the result is
    // read.
    await vi.dynamicImportSettled()
    expect(onAir.current).toBe(shown)
  },
)

it('keeps the button of an outside live when the end of the one before is told late', async () => {
  const { onAir, actions } = await start()
  actions.setPushLiveId(7)
  // First the service still knows live 7, so the message must have meant an earlier one and the
  // button stays. Then it answers null, and the button goes.
  for (const isRunning of [true, false]) {
    info = isRunning ? {} : null
    void handlers.endlive!({ op: 'endlive' })
    await vi.dynamicImportSettled()
    expect(onAir.current).toBe(isRunning ? 'outside' : undefined)
  }
})

it('offers an outside live once the teacher’s own is over, which began before the service had answered', async () => {
  const { state } = useStore()
  let answer = (_info: object) => {}
  info = new Promise<object>(resolve => (answer = resolve))
  useLeftLive('OpenLive').value = null
  const { onAir } = await start()
  void handlers.hello!({ op: 'hello', liveid: 7 })
  // The own live starts while the answer about live 7 is still held back. That answer then sets
  // enablePushUrlLive, but must not displace the start.
  expect(onAir.start('live')).toBe(true)
  answer({})
  await vi.waitFor(() => expect(state.enablePushUrlLive).toBe(true))
  // The elements are evaluated from left to right, so `current` is read once before `begin` and
  // once after it.
  expect([onAir.current, onAir.begin('live'), onAir.current]).toEqual(['starting live', true, 'live'])
  onAir.end('live')
  expect(onAir.current).toBe('outside')
})
