// @vitest-environment jsdom
import { eventBus } from '@/renderer/common/event-bus'
import { beforeEach, expect, it, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import type { ClockState } from './clock-state'
import { useAnswerClock } from './use-answer-clock'

/**
 * Runs the answer clock of problem 7 on fake time, with messages put on the event bus by hand.
 * Each test gets a new clock with a limit of 60 seconds, which doesn't tick until a report or an
 * extension starts it. `isComplete` and the two mocks outlive a test, so they are reset before the
 * next.
 */
let clock: ClockState
let answerTime: () => number | undefined
const isComplete = ref(false)
const onMoreTime = vi.fn()
const askForTiming = vi.fn()

beforeEach(() => {
  vi.clearAllMocks()
  isComplete.value = false
  vi.useFakeTimers()
  const scope = effectScope()
  ;({ clock, answerTime } = scope.run(() =>
    useAnswerClock('7', 60, { isComplete, isTaken: isComplete }, onMoreTime, askForTiming),
  )!)
  // Vitest runs the returned function after the test. Stopping the scope takes the clock off the
  // shared event bus; otherwise clocks of earlier tests would react too and call the same mocks.
  return () => {
    scope.stop()
    vi.useRealTimers()
  }
})

/**
 * `dt` is set back by the time already used: with 30 of 60 seconds left it lies 30 seconds ago, so
 * `dt` plus the limit falls where the countdown ends.
 */
const report = (leaveTime: number, limit: number, problemid = '7') =>
  eventBus.emit('exercise.setTiming', {
    problemid,
    leaveTime,
    limit,
    dt: Date.now() + (leaveTime - limit) * 1000,
  })
const extend = (seconds: number, limit: number, prob = '7') =>
  eventBus.emit('exercise.extendTime', { problem: { prob, extend: seconds, limit, now: 0, dt: 0 } })

it('counts down from the rest, warns for ten seconds and runs out', () => {
  report(30, 60)
  vi.advanceTimersByTime(1000)
  expect(clock).toMatchObject({ sLeaveTime: '00:29', warning: false })
  vi.advanceTimersByTime(19_000)
  expect(clock).toMatchObject({ sLeaveTime: '00:10', warning: true })
  vi.advanceTimersByTime(10_000)
  expect(clock).toMatchObject({ sLeaveTime: '作答时间结束', warning: false, timeOver: true })
})

it("asks for the time that is left when the computer's clock was set", () => {
  report(30, 60)
  vi.advanceTimersByTime(1000)
  expect(askForTiming).not.toHaveBeenCalled()
  // The next tick is 600 seconds off its due time, where 5 are tolerated. It also finds the
  // deadline passed and ends the time, which the report of 28 seconds undoes.
  vi.setSystemTime(Date.now() + 600_000)
  vi.advanceTimersByTime(1000)
  expect(askForTiming).toHaveBeenCalledOnce()
  report(28, 60)
  vi.advanceTimersByTime(1000)
  expect(clock).toMatchObject({ sLeaveTime: '00:27', timeOver: false })
})

it("ends on time, and an answer that is given until then was given before the end, by the service's clock", () => {
  // By `dt` the end is 9.3 seconds away, by `leaveTime` 9.4. After 9.399 seconds the countdown
  // still runs, so the answer's time is capped at 1 ms before the end, `dt` + 59,999.
  const dt = Date.now() - 50_700
  eventBus.emit('exercise.setTiming', { problemid: 7, leaveTime: 9.4, limit: 60, dt })
  vi.advanceTimersByTime(9399)
  expect(clock).toMatchObject({ sLeaveTime: '00:01', timeOver: false })
  expect(answerTime()).toBe(dt + 59_999)
  vi.advanceTimersByTime(1)
  expect([clock.timeOver, answerTime()]).toEqual([true, undefined])
})

it("ignores another problem's messages, and all once the answer is in", () => {
  report(0, 0, '8')
  extend(30, 90, '8')
  eventBus.emit('exercise.closed', { problemid: '8' })
  isComplete.value = true
  report(0, 0)
  expect(clock).toMatchObject({ limit: 60, timeOver: false, hasNewExtendTime: false })
})

it.for([
  { seconds: 90, notice: '题目续时 1分钟', after: { limit: 90, sLeaveTime: '01:27' } },
  { seconds: 30, notice: '题目续时 30秒', after: { limit: 30, sLeaveTime: '00:27' } },
  { seconds: -1, notice: '题目不限时', after: { limit: -1 } },
])('reopens a closed problem that is extended by $seconds', ({ seconds, notice, after }) => {
  eventBus.emit('exercise.closed', { problemid: 7 })
  expect(clock.timeOver).toBe(true)
  extend(seconds, seconds)
  expect(clock).toMatchObject({ hasNewExtendTime: true, sExtendTimeMsg: notice, timeOver: false })
  // The notice lasts 3 seconds, during which the countdown goes on: 90 seconds become 01:27.
  vi.advanceTimersByTime(3000)
  expect(clock).toMatchObject({ hasNewExtendTime: false, ...after })
})

it.for([30, -1])('learns of an extension that it missed from the next report (limit %i)', limit => {
  report(20, 60)
  report(-5, 60)
  expect(onMoreTime).toHaveBeenCalledOnce()
  report(limit, limit)
  expect(clock).toMatchObject({ limit, timeOver: false })
  // At once, not from the next second on.
  if (limit > 0) expect(clock.sLeaveTime).toBe('00:30')
  // The report of -5 seconds ended the time and added no call.
  expect(onMoreTime).toHaveBeenCalledTimes(2)
})
