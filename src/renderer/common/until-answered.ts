import type { CallResult } from './call-service'
import { sleep } from './common-utils'

const retryDelay = 3000

/**
 * Makes a call again and again as long as the network or the service fails. `during` passes each step's result on, and
 * can end it all by never settling.
 */
export async function untilAnswered<Data>(
  call: () => Promise<CallResult<Data>>,
  during = <T>(step: Promise<T>): Promise<T> => step,
): Promise<CallResult<Data>> {
  for (;;) {
    const reply = await during(call())
    if (reply.ok || !reply.isTemporary) return reply
    await during(sleep(retryDelay))
  }
}
