// @vitest-environment jsdom
import { request } from '@/renderer/common/request'
import { AxiosError } from 'axios'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createQrLoginPoller, type QrLoginPoller } from './qr-login-poller'

/** The poller's events so far: QR codes by number, the rest by type. */
let heard: string[]
/**
 * Codes fetched so far, which is also the token of the latest one.
 */
let codes: number
/** Ends the long poll of a code, by the code's number. */
let answer: Record<string, (reply: unknown) => void>
let fail: Record<string, (error: unknown) => void>
let poller: QrLoginPoller

beforeEach(async () => {
  heard = []
  codes = 0
  answer = {}
  fail = {}
  vi.spyOn(request, 'get').mockImplementation(async () => {
    const token = String((codes += 1))
    return { code: 0, data: { token, qrImage: token } } as never
  })
  // The poll stays pending until a test settles it by token. The abort signal is ignored, so a
  // dropped code can still be answered late.
  vi.spyOn(request, 'post').mockImplementation((_url, body) => {
    const { token } = body as { token: string }
    return new Promise((resolve, reject) => {
      answer[token] = resolve as never
      fail[token] = reject
    })
  })
  poller = createQrLoginPoller({
    needCode: false,
    isShown: () => true,
    callback: news =>
      heard.push(news.kind === 'code' ? news.picture : news.kind === 'status' ? news.status : news.kind),
  })
  // Not awaited, because init resolves only once the long poll has ended.
  void poller.init()
  await settled()
})
afterEach(() => vi.restoreAllMocks())

/**
 * A timer callback runs after the pending promise callbacks, so the poller has handled a reply by
 * then.
 */
const settled = () => new Promise(resolve => setTimeout(resolve))
const expired = { code: 50001 }

it('replaces no code while the window is hidden, and at once when it is shown again', async () => {
  poller.stopPrefetchQR()
  answer[1]!(expired)
  await settled()
  expect(heard).toEqual(['1', 'expired'])
  poller.reStartPrefetchQR()
  await settled()
  expect(heard).toEqual(['1', 'expired', '2'])
})

it('hears nothing more of a code that was replaced, not even that it was confirmed', async () => {
  poller.refresh()
  await settled()
  answer[1]!({ code: 0 })
  await settled()
  expect(heard).toEqual(['1', '2'])
  answer[2]!({ code: 0 })
  await settled()
  expect(heard).toEqual(['1', '2', 'signed-in'])
})

// Nine rounds exceed the limit of six, which counts only for codes reported as expired: a 504 goes
// straight to the replacement.
it('replaces a code whose long poll a gateway has cut, however often', async () => {
  const timeout = new AxiosError('cut', '', undefined, undefined, { status: 504 } as never)
  for (let code = 1; code <= 9; code++) {
    fail[code]!(timeout)
    await settled()
  }
  expect(heard.at(-1)).toBe('10')
})

it('replaces a code that somebody has scanned without entering the digits', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const news: string[] = []
  const shared = createQrLoginPoller({
    needCode: true,
    isShown: () => true,
    callback: ({ kind }) => news.push(kind),
  })
  void shared.init()
  // 50 s is within the 60.1 s that an unscanned code lasts. The scan swaps that timer for one of
  // 120 s, so nothing happens 100 s later, but at 130 s a new code has come.
  await vi.advanceTimersByTimeAsync(50_000)
  // The poller from beforeEach took code 1, so the latest number belongs to this one.
  answer[codes]!({ code: 0, data: { token: 'digits' } })
  await vi.advanceTimersByTimeAsync(100_000)
  expect(news).toEqual(['code', 'scanned'])
  await vi.advanceTimersByTimeAsync(30_000)
  expect(news).toEqual(['code', 'scanned', 'code'])
  // Clears the new code's timer while the fake clock is still installed.
  shared.destroy()
  vi.useRealTimers()
})
