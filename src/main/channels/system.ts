/*
 * Answers questions about the computer and its network by handing them to the platform helpers,
 * and writes text to the clipboard.
 */
import { clipboard } from '@/shell'
import { cpus, totalmem } from 'node:os'
import { ping, resetNetwork } from '../platform/network'
import { findProgram } from '../platform/processes'
import { answer } from './answer'

/** Channels for network checks, the list of running processes and the clipboard. */
export function answerSystemQuestions(): void {
  answer('ping-host', ping)
  answer('reset-network', resetNetwork, false)
  answer('check-txmeet-launch', async ({ name }) => (await findProgram(name)) ?? null, null)
  answer('copy-text', text => clipboard.writeText(text))
  // In units of 2 ** 20 bytes: 17,000,000,000 bytes give 16212.46. `toFixed` returns a string,
  // hence `Number`.
  answer('get-system-info', () => ({ memory: Number((totalmem() / 2 ** 20).toFixed(2)), cpus: cpus() }))
}
