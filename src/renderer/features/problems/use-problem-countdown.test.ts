// @vitest-environment jsdom
import { eventBus } from '@/renderer/common/event-bus'
import { connectStore, useStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { closedProblem, setTiming } from './problem-calls'
import { startingValue } from './timing'
import { useProblemCountdown } from './use-problem-countdown'

// Vitest hoists this above the imports, so the modules under test load with an empty bridge.
vi.mock('@/renderer/common/bridge', () => ({ bridge: {} }))
await connectStore(inMemoryPage(createMasterStore()).bridge)
const { state, dispatch } = useStore()
let scope = effectScope()

beforeEach(() => {
  vi.useFakeTimers()
  scope = effectScope()
  // Fresh problems for each test, with no finished flag. They have no `problemId`, so the slide
  // ids a and b stand for them.
  dispatch('setPresentation', { id: 1, slides: ['a', 'b'].map(id => ({ id, problem: {} })) })
})
afterEach(() => {
  // Stops the interval, watchers and bus handlers of the test's clocks, which would otherwise
  // react to the next test's reports.
  scope.stop()
  vi.useRealTimers()
})

const report = (problemId: string, leaveTime: number, limit: number) =>
  setTiming({ problemId, leaveTime, limit, receivedAt: Date.now() })
const clockOf = (id: string) => scope.run(() => useProblemCountdown(id))!
const finished = () => state.presentation!.slides.map(({ problem }) => Boolean(problem!.isFinished))

// 15.9 s count as 15 when floored, leaving 45, and as 16 when rounded, leaving 44. Without a
// limit, 0.4 s floors to 0 and is raised to 1.
it.for([
  { elapsed: 15_900, limit: 60, round: Math.floor, expected: 45 },
  { elapsed: 15_900, limit: 60, round: Math.round, expected: 44 },
  { elapsed: 70_000, limit: 60, round: Math.floor, expected: -10 },
  { elapsed: 400, limit: -1, round: Math.floor, expected: 1 },
])('starts at $expected after $elapsed ms of limit $limit', ({ elapsed, limit, round, expected }) => {
  expect(startingValue({ now: 10_000 + elapsed, dt: 10_000, limit }, round)).toBe(expected)
})

it('follows the wall clock over a stall, and finishes its own problem a second after the time is up', () => {
  const { durationLeft, newTime } = clockOf('b')
  report('b', 45, 60)
  expect(durationLeft.value).toBe('00:45')
  // Moves the clock without firing timers, like a stall. The next tick sees 11 s gone: 45 - 11 =
  // 34.
  vi.setSystemTime(Date.now() + 10_000)
  vi.advanceTimersByTime(1000)
  expect(durationLeft.value).toBe('00:34')
  vi.advanceTimersByTime(34_000)
  // A tick tests the old value before it updates, so the one that reaches 0 does not finish the
  // problem yet; the following one does.
  expect([newTime.value, ...finished()]).toEqual([0, false, false])
  vi.advanceTimersByTime(1000)
  expect(finished()).toEqual([false, true])
})

it('ignores reports about other problems', () => {
  const { newTime } = clockOf('a')
  report('a', 1, -1)
  report('b', 30, 30)
  eventBus.emit('pro-msg.yanshilecturer', { prob: 'b', now: 0, dt: 0, limit: 90 })
  closedProblem('b')
  vi.advanceTimersByTime(2000)
  // Without a limit the clock of a counts up from 1, so two seconds make 3.
  expect([newTime.value, ...finished()]).toEqual([3, false, true])
})

it('starts late from what is known, which may be that the problem was collected since', () => {
  report('a', 45, 45)
  // Replaces a's timing in the store, so the clock created below must find it among the timings
  // kept by problem.
  report('b', 10, 10)
  vi.advanceTimersByTime(5000)
  const early = clockOf('a')
  expect(early.newTime.value).toBe(40)
  closedProblem('a')
  // The early clock hears the closing event. The new one finds no timing any more and goes by the
  // finished flag.
  expect([early.newTime.value, clockOf('a').newTime.value]).toEqual([-200, -200])
})
