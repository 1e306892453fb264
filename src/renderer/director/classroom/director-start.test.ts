// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { callOffStarts, DirectorStart } from './director-start'

/** The calls, and how to answer each. */
const calls = vi.hoisted((): string[] => [])
/**
 * Each entry answers the call at the same index in `calls`, so a test decides when and how the
 * service replies.
 */
const replies = vi.hoisted((): ((ok: boolean) => void)[] => [])
vi.mock('@/renderer/common/call-service', () => ({
  CallFailure: class {
    readonly ok = false
  },
  callService: (_method: string, path: string) => {
    calls.push(path.split('/').at(-1)!)
    // A failed reply counts as temporary. The code under test then has to assume that the lesson
    // may have begun, and ends it.
    return new Promise(resolve => replies.push(ok => resolve(ok ? { ok } : { ok, isTemporary: true })))
  },
}))

const scheme = { liveCasterId: 7, classroomId: 1, title: '', mode: 0 }
const seconds = (count: number) => vi.advanceTimersByTimeAsync(count * 1000)
const start = () => new DirectorStart().run({ save: async () => scheme, goOnAir: async () => true })

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // The mock holds these same arrays, so they are emptied in place.
  calls.length = replies.length = 0
})
afterEach(() => void vi.useRealTimers())

it('ends the lesson of a failed start until the service answers, but never the one of the next start', async () => {
  void start()
  await seconds(0)
  replies[0]!(false)
  await seconds(0)
  replies[1]!(false)
  await seconds(3)
  expect(calls).toEqual(['start', 'end', 'end'])

  // The new start drops the earlier one from the unsettled set, but waits for its open `end` call
  // before sending its own. That is why the count stays at 3 until `replies[2]` fails, after which
  // no further `end` follows.
  void start()
  await seconds(1)
  expect(calls).toHaveLength(3)
  replies[2]!(false)
  await seconds(10)
  expect(calls).toEqual(['start', 'end', 'end', 'start'])
  replies[3]!(false)
  await seconds(0)
  replies[4]!(true)
  // The set of unsettled starts outlives a test, so this one finishes its own.
  await callOffStarts()
})

it('tells the teacher after 15 s that the start has failed, and ends the lesson that begins later', async () => {
  const onFailure = vi.fn()
  const onSettled = vi.fn()
  void start().then(onFailure)
  await seconds(15)
  expect(onFailure).toHaveBeenCalledWith(expect.objectContaining({ ok: false }))
  // No `end` yet, because ending waits for the late answer to `start`.
  expect(calls).toEqual(['start'])
  void callOffStarts().then(onSettled)
  replies[0]!(true)
  await seconds(0)
  expect(calls).toEqual(['start', 'end'])
  expect(onSettled).not.toHaveBeenCalled()
  replies[1]!(true)
  await seconds(0)
  expect(onSettled).toHaveBeenCalled()
})

it('does not go on air once it has been called off, as by a sign-out', async () => {
  const goOnAir = vi.fn()
  void new DirectorStart().run({ save: async () => scheme, goOnAir })
  await seconds(0)
  const onSettled = vi.fn()
  void callOffStarts().then(onSettled)
  // The lesson has begun, but the wake step sees the abort before opening a socket, so `end`
  // follows.
  replies[0]!(true)
  await seconds(0)
  expect(calls).toEqual(['start', 'end'])
  replies[1]!(true)
  await seconds(0)
  expect(onSettled).toHaveBeenCalled()
  expect(goOnAir).not.toHaveBeenCalled()
})
