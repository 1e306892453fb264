import { ping, resetNetwork } from '../platform/network'
import { findProgram } from '../platform/processes'
import { answer } from './answer'

/** What only the system knows: whether hosts can be reached and which programs run. */
export function answerSystemQuestions(): void {
  answer('ping-host', ping)
  answer('reset-network', resetNetwork, false)
  answer('check-txmeet-launch', async ({ name }) => (await findProgram(name)) ?? null, null)
}
