// @vitest-environment jsdom
import type { MessageHandlers } from '@/renderer/features/lesson/use-lesson-socket'
import { useLeftLive } from '@/renderer/features/live/left-live'
import { connectStore, useStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { LessonType } from '@/shared/constants'
import { createMasterStore } from '@/store/master'
import { expect, it, onTestFinished, vi } from 'vitest'
import { computed, effectScope, ref } from 'vue'
import { useLiveActions } from './use-live-actions'

let handlers: MessageHandlers
vi.mock('@/renderer/common/bridge', () => ({ bridge: {} }))
/** What the service tells of the live that it is asked for: null if that is over. */
let info: object | Promise<object> | null = {}
vi.mock('@/renderer/common/call-service', () => ({
  callService: async () => ({ ok: true, data: await info }),
}))
vi.mock('@/renderer/features/lesson/change-lesson', () => ({ changeLesson: async () => {} }))
vi.mock('@/renderer/features/lesson/lesson-session', () => ({
  useLessonSession: () => ({
    lessonId: ref(5),
    onMessages: (added: MessageHandlers) => (handlers = added),
    untilAnswered: (call: () => unknown) => call(),
  }),
}))
await connectStore(inMemoryPage(createMasterStore()).bridge)

function start() {
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  return scope.run(() =>
    useLiveActions({ isBlocked: computed(() => false), mayStart: () => true, requestPending: ref(false) }),
  )!
}

it.each([
  { onAir: 'an outside live, which a colleague has begun', told: 7, shown: true },
  { onAir: 'an outside live, of which the service does not tell', stored: 7, shown: true },
  { onAir: 'what a crash has cut off', told: 7, own: 7, shown: false },
  { onAir: 'what the start dialog has just begun', told: 7, starts: true, shown: false },
  {
    onAir: 'an outside live, while the teacher’s own still runs here',
    told: 7,
    type: LessonType.LIVE,
    shown: false,
  },
  { onAir: 'an outside live, beside a meeting', told: 7, type: LessonType.INTERACTIVE, shown: false },
  { onAir: 'the director', told: 7, hasLiveCaster: true, shown: false },
])(
  'whoever enters the lesson can end an outside live: $onAir',
  async ({ told, stored, own, starts = false, shown, ...lesson }) => {
    const { state, dispatch } = useStore()
    const left = (liveId?: number) => (liveId ? { lessonId: 5, liveId } : null)
    useLeftLive('PushUrlLive').value = left(stored)
    useLeftLive('OpenLive').value = left(own)
    dispatch('setEnablePushUrlLive', false)
    dispatch('live/setEnableLive', starts)
    dispatch('setLesson', { lessonId: 5, ...lesson })
    await vi.waitFor(() => expect(state.lesson).toMatchObject(lesson))
    start()

    void handlers.hello!({ op: 'hello', liveid: told })
    await vi.dynamicImportSettled()
    expect(state.enablePushUrlLive).toBe(shown)
  },
)

it('keeps the button of an outside live when the end of the one before is told late', async () => {
  const { state, dispatch } = useStore()
  start().setPushLiveId(7)
  dispatch('setEnablePushUrlLive', true)
  for (const isRunning of [true, false]) {
    info = isRunning ? {} : null
    void handlers.endlive!({ op: 'endlive' })
    await vi.dynamicImportSettled()
    expect(state.enablePushUrlLive).toBe(isRunning)
  }
})

it('offers an outside live once the teacher’s own is over, which began before the service had answered', async () => {
  const { state, dispatch } = useStore()
  async function change(type: LessonType): Promise<void> {
    dispatch('setLesson', { lessonId: 5, type })
    await vi.waitFor(() => expect(state.lesson?.type).toBe(type))
  }
  let answer = (_info: object) => {}
  info = new Promise<object>(resolve => (answer = resolve))
  dispatch('setEnablePushUrlLive', false)
  await change(LessonType['ON-CAMPUS'])
  start()
  void handlers.hello!({ op: 'hello', liveid: 7 })
  await change(LessonType.LIVE)
  answer({})
  await vi.dynamicImportSettled()
  expect(state.enablePushUrlLive).toBe(false)
  await change(LessonType['ON-CAMPUS'])
  await vi.waitFor(() => expect(state.enablePushUrlLive).toBe(true))
})
