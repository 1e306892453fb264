// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest'
import { danmuLook } from './danmu-looks'
import { createDanmuQueue, speedOf } from './danmu-queue'

// The clock is restored even when an expectation fails, so a faked time cannot leak into the next
// test.
afterEach(() => vi.useRealTimers())

// The change to 0.115 comes while "ab" is waiting and leaves that burst at 120 ms. "cd" starts at
// 240 in steps of 80 ms, so "d" is refused at 400 and offered again at 480. "e" follows 200 ms
// after that.
it('releases a burst at the interval of the speed at its start, each once it is taken', () => {
  vi.useFakeTimers({ now: 0 })
  const released: string[] = []
  let speed = speedOf(undefined)!
  const { add } = createDanmuQueue(
    // The line is taken until 450 ms.
    text => (text !== 'd' || Date.now() > 450) && released.push(`${text}@${Date.now()}`) > 0,
    () => speed,
  )
  const burst = (texts: string) => [...texts].forEach(add)

  burst('ab')
  speed = speedOf(0.115)!
  vi.runAllTimers()
  burst('cd')
  vi.runAllTimers()
  speed = speedOf(0.065)!
  burst('e')
  vi.runAllTimers()
  expect(released).toEqual(['a@120', 'b@240', 'c@320', 'd@480', 'e@680'])
})

// Lines arrive every 60 ms but leave every 180 ms. A queue that kept them all in order would
// release at 600 s a line sent near 200 s, which is 400 s late.
it('falls no more than a minute behind in a flood', () => {
  vi.useFakeTimers({ now: 0 })
  let delay = 0
  const { add } = createDanmuQueue(
    sentAt => (delay = Math.max(delay, Date.now() - Number(sentAt))) >= 0,
    () => 180,
  )
  while (Date.now() < 600_000) {
    add(String(Date.now()))
    vi.advanceTimersByTime(60)
  }
  expect(delay).toBeLessThanOrEqual(60_000)
})

it('builds the cuboid from plain text, and mixes all three looks for an unknown mode', () => {
  const text = '<img src=x onerror=alert(1)>'
  // Parsed as markup, the text would leave an empty `textContent`.
  expect(danmuLook(text, 3).textContent).toBe(text)
  const looks = Array.from({ length: 100 }, () => danmuLook(text, 9))
  const kinds = looks.map(({ childElementCount, style }) => `${childElementCount} parts, ${style.fontSize}`)
  expect(new Set(kinds)).toEqual(new Set(['0 parts, 36px', '0 parts, 28px', '3 parts, ']))
})
