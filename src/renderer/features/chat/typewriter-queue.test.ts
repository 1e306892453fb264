/*
 * Checks the pace of `TypewriterQueue` and its care for split characters, on fake timers so that
 * delays are exact. Each test has its own queue, and what it shows is collected in `pieces`.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { TypewriterQueue } from './typewriter-queue'

let pieces: string[] = []
const queue = () => new TypewriterQueue(piece => pieces.push(piece))

beforeEach(() => {
  pieces = []
  vi.useFakeTimers()
})
afterEach(() => vi.useRealTimers())

it('shows two units for each delay, which shrinks with the backlog', () => {
  const typewriter = queue()
  typewriter.add('x'.repeat(201))
  typewriter.start()
  expect(pieces).toHaveLength(1)
  // 200 units wait after the first, so the delay is 2000 / 200 = 10 ms. The timer then shows one
  // unit, and the step that follows shows another.
  vi.advanceTimersByTime(10)
  expect(pieces).toHaveLength(3)
  typewriter.done()
  expect(pieces.join('')).toHaveLength(201)

  pieces = []
  typewriter.add('x'.repeat(10))
  typewriter.start()
  // Nine waiting units would give 222 ms, but the longest delay is 100.
  vi.advanceTimersByTime(99)
  expect(pieces).toHaveLength(1)
  vi.advanceTimersByTime(1)
  expect(pieces).toHaveLength(3)
})

it('works off any backlog in a few seconds', () => {
  const typewriter = queue()
  typewriter.add('x'.repeat(100_000))
  typewriter.start()
  vi.advanceTimersByTime(8000)
  expect(pieces.join('').length).toBeGreaterThan(99_900)
})

it('waits for the second half of a character', () => {
  const typewriter = queue()
  typewriter.add('a\uD83D')
  typewriter.start()
  vi.advanceTimersByTime(1000)
  expect(pieces).toEqual(['a'])
  // The lone half stayed in the queue, so it can now be shown together with its second half.
  typewriter.add('\uDE00b')
  vi.advanceTimersByTime(1000)
  expect(pieces).toEqual(['a', '😀', 'b'])
})
