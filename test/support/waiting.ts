import { setTimeout as sleep } from 'node:timers/promises'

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
