/*
 * Simulates ten minutes of sound as 10,000 blocks of 60 ms and checks that the clock leaves no
 * gaps and keeps in step. Each row of the table distorts the device's rate, the delivery, the
 * stamps or the set of blocks that arrive. The loop adds up what each placement writes, so that
 * the next block's time can be held against it.
 */
import { expect, it } from 'vitest'
import { sampleRate } from './flv'
import { SoundClock } from './sound-clock'

const blockTime = 60
const samples = (blockTime * sampleRate) / 1000

it.each([
  { name: 'a steady device', rate: 1, isCorrected: false },
  {
    name: 'a page that stalls for seconds',
    rate: 1,
    // Every block of a stall arrives at the same moment: block 451 waits 49 * 60 = 2940 ms and
    // block 499 waits 60 ms.
    delay: (n: number) => (n % 500 > 450 ? (500 - (n % 500)) * 60 : 5),
    isCorrected: false,
  },
  { name: 'a slow sound card', rate: 0.998, isCorrected: true },
  { name: 'a fast sound card', rate: 1.002, isCorrected: true },
  { name: 'lost blocks', rate: 1, isLost: (n: number) => n % 100 > 90, isCorrected: true },
  { name: 'a late first block', rate: 1, delay: (n: number) => Math.max(600 - 60 * n, 5), isCorrected: true },
  { name: 'a first block stamped by another clock', rate: 1, firstAhead: 7000, isCorrected: false },
  {
    name: 'blocks that are stamped late',
    rate: 1,
    // Stamps run 0, 11, up to 55 ms late and start over, so any twelve successive blocks include
    // two punctual ones.
    late: (n: number) => 11 * ((n - 1) % 6),
    isCorrected: false,
  },
])('keeps ten minutes of sound gapless and in step with $name', row => {
  const { rate, delay, isLost, late, firstAhead = 0, isCorrected } = row
  const clock = new SoundClock(0)
  let written = 0
  let corrections = 0
  let largestGap = 0
  let largestDrift = 0
  for (let n = 1; n <= 10_000; n++) {
    if (isLost?.(n)) continue
    const end = 100 + (n * blockTime) / rate
    const stamped = end + (late?.(n) ?? 0)
    const stamp = 987_654 + stamped + (n === 1 ? firstAhead : 0)
    const { time, silence, skipped } = clock.place(stamp, samples, stamped + (delay?.(n) ?? 5))
    largestGap = Math.max(largestGap, Math.abs(time - written))
    written += ((silence + samples - skipped) * 1000) / sampleRate
    // The first block is not counted, because lining it up with the stream already takes silence.
    if (n > 1 && silence + skipped > 0) corrections++
    if (n > 30) largestDrift = Math.max(largestDrift, Math.abs(written - end))
  }
  expect(largestGap).toBeCloseTo(0, 3)
  expect(largestDrift).toBeLessThan(20)
  expect(corrections > 0).toBe(isCorrected)
})
