// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest'
import { danmuLook } from './danmu-looks'
import { createDanmuQueue, speedOf } from './danmu-queue'
import { DanmuRenderer } from './danmu-renderer'

// Frame times in jsdom are on another clock than `performance.now`. Without frames the renderer uses a timer.
vi.hoisted(() =>
  vi.stubGlobal('requestAnimationFrame', undefined).stubGlobal('cancelAnimationFrame', undefined),
)
afterEach(() => vi.useRealTimers())

it('releases a burst at the interval of the speed at its start, and runs no timer in between', () => {
  vi.useFakeTimers({ now: 0 })
  const released: string[] = []
  let speed = speedOf(undefined)!
  const { add } = createDanmuQueue(
    text => released.push(`${text}@${Date.now()}`),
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
  expect(released).toEqual(['a@120', 'b@240', 'c@320', 'd@400', 'e@600'])
})

it('falls no more than a minute behind in a flood', () => {
  vi.useFakeTimers({ now: 0 })
  let delay = 0
  const { add } = createDanmuQueue(
    sentAt => (delay = Math.max(delay, Date.now() - Number(sentAt))),
    () => 180,
  )
  while (Date.now() < 600_000) {
    add(String(Date.now()))
    vi.advanceTimersByTime(60)
  }
  expect(delay).toBeLessThanOrEqual(60_000)
})

it('shows every comment and keeps none that has started', async () => {
  const container = document.createElement('div')
  Object.defineProperty(container, 'offsetWidth', { value: 1920 })
  const comments: { text: string }[] = []
  const renderer = new DanmuRenderer({ container, comments, speed: 1 })
  for (const pair of ['ab', 'cd']) {
    for (const text of pair) renderer.emit({ text })
    await expect.poll(() => container.textContent).toContain(pair)
  }
  expect(container.textContent).toBe('abcd')
  expect(comments.map(({ text }) => text)).toEqual(['c', 'd'])
  renderer.destroy()
})

it('builds the cuboid from plain text, and mixes all three looks for an unknown mode', () => {
  const text = '<img src=x onerror=alert(1)>'
  expect(danmuLook(text, 3).render?.().textContent).toBe(text)
  const parts = Array.from({ length: 100 }, () => danmuLook(text, 9).render?.().childElementCount)
  expect(new Set(parts)).toEqual(new Set([undefined, 0, 3]))
})
