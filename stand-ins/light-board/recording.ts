import { readFileSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'

/** What the board reported, as a mutation of the shared store, so many milliseconds after the step before. */
export interface Step {
  wait: number
  type: 'setConnectPaint' | 'setPaintData' | 'setPaintEventMsg'
  payload: unknown
}

export const sampleRecording = new URL('./sine-wave.jsonl', import.meta.url)

/** A recording has one step on each line. */
export function readRecording(file: string | URL): Step[] {
  const lines = readFileSync(file, 'utf8').split('\n')
  return lines.filter(line => line.trim()).map(line => JSON.parse(line) as Step)
}

export async function play(
  steps: Step[],
  dispatch: (type: string, payload: unknown) => Promise<void>,
): Promise<void> {
  for (const { wait, type, payload } of steps) {
    await sleep(wait)
    await dispatch(type, payload)
  }
}
