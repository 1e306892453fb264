import type { CallResult } from './call-service'
import { sleep } from './common-utils'

/** After a longer outage a class must not call all at once. */
const longestPause = 15_000

/** For `during`: the steps settle only as long as `isWanted` returns true. */
export const whileWanted =
  (isWanted: () => boolean | undefined) =>
  async <T>(step: Promise<T>): Promise<T> => {
    const result = await step
    return isWanted() ? result : new Promise<never>(() => {})
  }

/**
 * Makes a call again as long as the network or the service fails, with growing pauses. `during` wraps each step; if that
 * never settles, the repetition ends.
 */
export async function untilAnswered<Data>(
  call: () => Promise<CallResult<Data>>,
  during = <T>(step: Promise<T>): Promise<T> => step,
): Promise<CallResult<Data>> {
  for (let pause = 3000; ; pause = Math.min(2 * pause, longestPause)) {
    const reply = await during(call())
    if (reply.ok || !reply.isTemporary) return reply
    await during(sleep(pause))
  }
}
