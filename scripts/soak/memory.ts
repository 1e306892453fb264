import { readFile } from 'node:fs/promises'
import { setTimeout as sleep } from 'node:timers/promises'
import { processMemory } from '../bench/measure'
import { inMainProcess, mainProcessOf } from './main-process'
import type { Results } from './results'
import type { Stage } from './stage'

/** The main process and all pages, after a garbage collection in each: proportional set sizes in MB. */
export async function memoryOf({ teacher: client, results }: Stage): Promise<number> {
  // Chromium gives back the drawn tiles of the page that was left after some seconds.
  await sleep(5000)
  const context = client.page.context()
  let heaps = 0
  for (const page of context.pages()) {
    const devtools = await context.newCDPSession(page)
    // Twice, because the first may only queue finalizers.
    for (let time = 0; time < 2; time++) await devtools.send('HeapProfiler.collectGarbage')
    heaps += (await devtools.send('Runtime.getHeapUsage')).usedSize / 1024 / 1024
    await devtools.detach()
  }
  await inMainProcess(client, '0')
  const rollup = await readFile(`/proc/${mainProcessOf(client)}/smaps_rollup`, 'utf8')
  const main = Number(/^Pss:\s+(\d+)/m.exec(rollup)![1]) / 1024
  const renderers = await processMemory(context.browser()!, 'renderer')
  const pages = renderers.reduce((sum, size) => sum + size, 0)
  const parts = { 'main process': main, pages, 'their objects': heaps }
  const figures = Object.entries(parts).map(([name, size]) => `${name} ${size.toFixed(1)} MB`)
  results.say(figures.join(', '))
  return main + pages
}

/** What a client took after a lesson. */
export interface LessonMemory {
  /** In MB. */
  size: number
  /** The main process's id. */
  client: number
}

/** A new client begins with little memory, so only lessons of the same one are compared. */
export function checkMemory(lessons: LessonMemory[], results: Results): void {
  const check = 'Memory after the last lesson is at most 1.2 times that after the first, in each client'
  const clients = [...new Set(lessons.map(({ client }) => client))].map(client =>
    lessons.filter(lesson => lesson.client === client).map(({ size }) => size),
  )
  const shown = clients.map(sizes => sizes.map(size => Math.round(size)).join(', '))
  results.expect(check, `${shown.join('; a new client: ')} MB`)

  const comparable = clients.filter(sizes => sizes.length >= 2)
  if (comparable.length === 0) results.problem(check, 'no client ended two lessons')
  for (const sizes of comparable) {
    const growth = sizes.at(-1)! / sizes[0]!
    if (growth > 1.2) results.problem(check, `${growth.toFixed(2)} times`)
  }
}
