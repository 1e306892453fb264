import { readFile } from 'node:fs/promises'
import type { ClientUnderTest } from '../../test/support/client'
import { processMemory } from '../bench/measure'
import { inMainProcess } from './main-process'
import type { Results } from './results'

/** The main process and all pages, after a garbage collection in each: proportional set sizes in MB. */
export async function memoryOf(client: ClientUnderTest): Promise<number> {
  const context = client.page.context()
  for (const page of context.pages()) {
    const devtools = await context.newCDPSession(page)
    // Twice, because the first may only queue finalizers.
    for (let time = 0; time < 2; time++) await devtools.send('HeapProfiler.collectGarbage')
    await devtools.detach()
  }
  await inMainProcess(client, '0')
  const rollup = await readFile(`/proc/${client.launched.process.pid}/smaps_rollup`, 'utf8')
  const main = Number(/^Pss:\s+(\d+)/m.exec(rollup)![1]) / 1024
  const pages = await processMemory(context.browser()!, 'renderer')
  return pages.reduce((sum, size) => sum + size, main)
}

/** Takes the sizes after each lesson, in MB. */
export function checkMemory(sizes: number[], results: Results): void {
  const check = 'Memory after the last lesson is at most 1.2 times that after the first'
  const [first = 0, last = 0] = [sizes[0], sizes.at(-1)]
  results.expect(check, `${sizes.map(Math.round).join(', ')} MB`)
  if (sizes.length < 2) results.problem(check, 'there were not two lessons to compare')
  else if (last > 1.2 * first) results.problem(check, `${(last / first).toFixed(2)} times`)
}
