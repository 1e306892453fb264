import { setTimeout as sleep } from 'node:timers/promises'
import type { Locator, Page } from 'playwright-core'

/**
 * The one timeout for everything a journey waits for: `expect.poll`, Playwright's actions and `waitFor`.
 * It is long because a busy machine can stall a browser for many seconds; a wait that succeeds costs no more.
 */
export const timeout = 30_000

export const interval = 50

/** Repeats `attempt` until it returns a truthy value. For code that can't use `expect.poll`. */
export async function waitFor<T>(attempt: () => T, what = String(attempt)): Promise<NonNullable<Awaited<T>>> {
  const deadline = Date.now() + timeout
  let cause: unknown
  while (Date.now() < deadline) {
    try {
      const result = await attempt()
      if (result) return result
    } catch (error) {
      cause = error
    }
    await sleep(interval)
  }
  throw new Error(`Timed out waiting for ${what}`, { cause })
}

/** Clicks what closes its own window, which may be gone before the click is acknowledged. */
export async function clickToClose(button: Locator): Promise<void> {
  const click = button.click().catch((error: Error) => {
    if (!error.message.includes('has been closed')) throw error
  })
  await Promise.all([button.page().waitForEvent('close'), click])
}

/** Pauses the clock that the page has installed. */
export async function pauseClock(page: Page): Promise<void> {
  // Pausing fails if that time has already passed, which happens on a busy machine.
  const pause = async () => page.clock.pauseAt((await page.evaluate<number>('Date.now()')) + 1000)
  await waitFor(() => pause().then(() => true), 'the clock to pause')
}
