/*
 * Checks when a lesson summary may be requested, how its progress is polled and how the outcome is
 * shown. Time is faked, the bridge and page opening are mocks, and `setUp` supplies an API with
 * scripted answers. Each test moves the clock between calls, so the expected results depend on the
 * exact seconds passed.
 */
import { CallFailure, type CallResult } from '@/renderer/common/call-service'
import { eventBus } from '@/renderer/common/event-bus'
import { AllSummaryState, SummaryTaskState } from '@/shared/ai-constants'
import type { LessonSummary, SpeechTask } from '@/shared/records/ai'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick, shallowRef, type EffectScope } from 'vue'
import { useLessonSummary } from './use-lesson-summary'

const { CALC, COMPLETED, ERROR } = SummaryTaskState
/**
 * `vi.mock` is moved above the imports, so the mocks its factories use must be hoisted too.
 */
const sent = vi.hoisted(() => vi.fn())
const openPage = vi.hoisted(() => vi.fn())
vi.mock('@/renderer/common/bridge', () => ({ bridge: { send: sent } }))
vi.mock('@/renderer/features/lesson/use-open-page', () => ({ useOpenPage: () => openPage }))

let scope: EffectScope
beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('window', globalThis)
  vi.clearAllMocks()
  scope = effectScope()
})
afterEach(() => {
  // Ends what the composable set up in the scope, so nothing runs on into the next test.
  scope.stop()
  vi.useRealTimers()
})

function setUp(states: { taskState: SummaryTaskState; errorMessage?: string }[], summary?: LessonSummary) {
  const task = shallowRef<SpeechTask>()
  // Each query uses up one state; after the last it resolves to undefined.
  const queryTaskState = vi.fn((_taskId: string) => Promise.resolve(states.shift()))
  const api = {
    queryTaskState,
    getLessonSummary: vi
      .fn<() => Promise<CallResult<LessonSummary | null>>>()
      .mockResolvedValueOnce(new CallFailure('unreachable'))
      .mockResolvedValue({ ok: true, data: summary ?? null }),
    stopSpeechTask: () => Promise.resolve(),
  }
  const layer = scope.run(() => useLessonSummary({ api, task }))!
  async function start(taskId: string) {
    task.value = { taskId }
    // Lets watchers of `task` run before the clock moves on.
    await nextTick()
  }
  return {
    layer,
    start,
    queryTaskState,
    // The async variant also lets promises settle between timers, which polling needs.
    pass: (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000),
  }
}

it('makes a summary once the newest speech task has run for 600 s, and announces it once', async () => {
  const { layer, start, queryTaskState, pass } = setUp(
    [CALC, CALC, CALC, COMPLETED].map(taskState => ({ taskState })),
  )
  await start('first')
  // These 100 s must not count for the second task: after 699 s in all it has run for 599, and one
  // more second makes it 600.
  await pass(100)
  await start('second')
  await pass(599)
  layer.handleLessonSummary()
  expect(layer.summaryState.value).toBe(AllSummaryState.NOT_START)
  await pass(1)
  layer.handleLessonSummary()
  layer.handleLessonSummary()
  expect(layer.summaryState.value).toBe(AllSummaryState.GENERATING)
  expect(sent.mock.calls).toEqual([
    [
      'send-msg-to-lecture-assistant',
      { op: 'GenerateSummary', data: { taskId: 'second', createNewTask: true } },
    ],
  ])
  // A newer task must not divert the polling: all four queries still ask for 'second'. They end
  // with COMPLETED, as the remaining seconds add no fifth.
  await start('third')
  await pass(19)
  expect(layer.visibleSummaryTip.value).toBe(false)
  await pass(60)
  expect(queryTaskState.mock.calls).toEqual(Array(4).fill(['second']))
  expect(layer.visibleSummaryTip.value).toBe(true)
  layer.viewSummary()
  expect(openPage).toHaveBeenCalledWith({ name: 'summary', query: { refresh: 'false' } })
})

it('renews a summary for its page, which may ask again meanwhile', async () => {
  const states = [
    { taskState: CALC },
    { taskState: COMPLETED },
    { taskState: ERROR, errorMessage: '内容过少' },
  ]
  const { layer, start, queryTaskState, pass } = setUp(states, { mindMapList: [{ id: 1, name: '力' }] })
  const updated = vi.fn()
  scope.run(() => eventBus.on('LECTURE_ASSISTANT', updated))
  const update = () => eventBus.emit('LESSON', { command: 'ASSISTANT_UPDATE_LESSON_SUMMARY' })

  void layer.checkLessonSummary()
  await pass(3) // the first call has failed
  expect(layer.summaryState.value).toBe(AllSummaryState.COMPLETED)
  update() // before there is a task
  expect(sent).not.toHaveBeenCalled()
  await start('first')
  await pass(600)
  update()
  // A new task and another update while the summary is being made must not send a second request.
  await start('second')
  await pass(5)
  update()
  await pass(10)
  expect(sent).toHaveBeenCalledTimes(1)
  expect(queryTaskState.mock.calls).toEqual([['first'], ['first']])
  expect(updated).toHaveBeenCalledTimes(1)
  expect(layer.visibleSummaryTip.value).toBe(false)

  // The second task has now run for 615 s, enough for a new request, which uses up the ERROR
  // state.
  await pass(600)
  update()
  await pass(5)
  expect([layer.visibleSummaryFailed.value, layer.taskError.value]).toEqual([true, '内容过少'])
  // After the failed renewal this opens the page, for the first time in this test.
  layer.handleLessonSummary()
  expect(openPage).toHaveBeenCalledOnce()
})
