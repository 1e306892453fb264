// @vitest-environment jsdom
import { CallFailure, type CallResult } from '@/renderer/common/call-service'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createRecordReader } from './record-reader'

let begun: number

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  begun = performance.now()
})
afterEach(() => void vi.useRealTimers())

const now = () => Math.round(performance.now() - begun)
/**
 * Takes a time since the test's start, not a duration: until(2000) at 600 moves the clock by 1400
 * ms.
 */
const until = (time: number) => vi.advanceTimersByTimeAsync(time - now())

/** Each reply with the milliseconds that it takes. Without a text the call fails. */
function readerOf(...replies: [milliseconds: number, text?: string][]) {
  const reads: number[] = []
  const taken: unknown[] = []
  async function call(): Promise<CallResult<string>> {
    // push returns the new length, so the first call logs its time and takes reply 0, the second
    // reply 1.
    const [milliseconds, data] = replies[reads.push(now()) - 1]!
    await new Promise(resolve => setTimeout(resolve, milliseconds))
    return data ? { ok: true, data } : new CallFailure('unreachable')
  }
  return {
    ...createRecordReader(
      work => work,
      call,
      text => taken.push(text),
    ),
    reads,
    taken,
  }
}

it('repeats a failed read, and does so at once when something new is announced', async () => {
  const { ask, reads, taken } = readerOf([0], [0], [0, 'one'])
  ask()
  await until(2000)
  ask()
  await until(60_000)
  // The failure at 0 is repeated after 1000 ms. That fails too, and the new announcement at 2000
  // reads without a further delay. After the success nothing more is read.
  expect(reads).toEqual([0, 1000, 2000])
  expect(taken).toEqual(['one'])
})

it('reads once more after changes in quick succession, also if they come during a read', async () => {
  const { ask, reads, taken } = readerOf([1000, 'old'], [0, 'new'], [0, 'newer'], [0, 'newest'])
  for (const time of [0, 600, 2000, 2300, 2600]) {
    await until(time)
    ask()
  }
  await until(60_000)
  // The change at 600 falls into the first read and is read when that ends, at 1000. The one at
  // 2000 is read at once. Those at 2300 and 2600 share one read, 500 ms after the later of them.
  expect(reads).toEqual([0, 1000, 2000, 3100])
  expect(taken).toEqual(['old', 'new', 'newer', 'newest'])
})

it('reads at once what somebody waits for, although it goes on changing', async () => {
  const { ask, settled, reads } = readerOf([0, 'one'], [200, 'two'], [0, 'three'])
  const onSettled = vi.fn()
  for (const time of [0, 300, 400]) {
    await until(time)
    ask()
    if (time === 300) void settled(3000).then(onSettled)
  }
  await until(600)
  // The wait at 300 brings the read forward to that moment. It lasts until 500, and the change at
  // 400, which came during it, causes the third read.
  expect(reads).toEqual([0, 300, 500])
  expect(onSettled).toHaveBeenCalled()
})

it('lets others wait once for a late record', async () => {
  const { ask, settled } = readerOf([10_000, 'slow'], [100, 'fast'])
  const waits: number[] = []
  async function wait(): Promise<void> {
    const start = now()
    await settled(3000)
    waits.push(now() - start)
  }
  ask()
  // The second wait starts when the first ends, and so shows whether the same late record holds
  // anyone up again.
  void wait().then(wait)
  await until(20_000)
  ask()
  void wait().then(wait)
  await until(60_000)
  // The first wait gives up after 3000 ms, while the record needs 10,000, and the next one returns
  // at once. The new read at 20,000 is waited for again, for its 100 ms, and after it nothing is
  // pending.
  expect(waits).toEqual([3000, 0, 100, 0])
})
