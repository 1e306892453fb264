/** What the areas of `npm run bench` have in common. */
import { readFile } from 'node:fs/promises'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Browser, Page } from 'playwright-core'
import type { LaunchedClient, RunningService } from '../launch'

/** One row of docs/performance.md. */
export interface Figure {
  what: string
  measured: string
  wanted?: string
}

/** Each area gets a fresh one; both are removed afterwards. */
export interface Bench {
  /** An empty folder for profiles and other files. */
  folder: string
  service: RunningService
}

export const median = (numbers: number[]): number => percentile(numbers, 50)

export function percentile(numbers: number[], percent: number): number {
  const sorted = numbers.toSorted((a, b) => a - b)
  return sorted[Math.min(Math.floor((sorted.length * percent) / 100), sorted.length - 1)] ?? NaN
}

/** How long the work takes, in milliseconds. */
export async function timed(work: () => Promise<unknown>): Promise<number> {
  const started = performance.now()
  await work()
  return performance.now() - started
}

/**
 * The medians of our measurement and of its baseline. They alternate, so that other load on the machine
 * affects both alike. A warm-up round comes first and is not counted.
 */
export async function compare(ours: () => Promise<number>, baseline: () => Promise<number>, rounds = 7) {
  const samples = { ours: [] as number[], baseline: [] as number[] }
  for (let round = 0; round <= rounds; round++) {
    samples.ours.push(await ours())
    samples.baseline.push(await baseline())
  }
  return { ours: median(samples.ours.slice(1)), baseline: median(samples.baseline.slice(1)) }
}

/** For example "1.57 times (974 to 620 ms)". */
export const ratio = ({ ours, baseline }: { ours: number; baseline: number }, unit = 'ms'): string =>
  `${(ours / baseline).toFixed(2)} times (${Math.round(ours)} to ${Math.round(baseline)} ${unit})`

/** Counts a page's animation frames while the work runs, or for a number of milliseconds. */
export async function countFrames(page: Page, during: number | (() => Promise<unknown>)) {
  const recording = await page.evaluateHandle(() => {
    const recording = { running: true, times: [performance.now()] }
    void (async () => {
      while (recording.running) {
        await new Promise(requestAnimationFrame)
        recording.times.push(performance.now())
      }
    })()
    return recording
  })
  await (typeof during === 'number' ? sleep(during) : during())
  const { times, ended } = await recording.evaluate(recording => {
    recording.running = false
    return { times: recording.times, ended: performance.now() }
  })
  await recording.dispose()
  return { perSecond: ((times.length - 1) * 1000) / (ended - times[0]!) }
}

/** The proportional set size of each of the browser's processes, or of those of one type, in MB. Linux only. */
export async function processMemory(browser: Browser, type?: 'renderer'): Promise<number[]> {
  if (process.platform !== 'linux') return []
  const session = await browser.newBrowserCDPSession()
  const { processInfo } = await session.send('SystemInfo.getProcessInfo')
  return Promise.all(
    processInfo
      .filter(info => !type || info.type === type)
      .map(async ({ id }) => {
        const rollup = await readFile(`/proc/${id}/smaps_rollup`, 'utf8').catch(() => '')
        return Number(/^Pss:\s+(\d+)/m.exec(rollup)?.[1] ?? 0) / 1024
      }),
  )
}

/** The processor time that one process has used, in milliseconds. Linux only. */
export async function processorTimeOf(pid?: number): Promise<number> {
  const stat = await readFile(`/proc/${pid}/stat`, 'utf8').catch(() => '')
  const [user = 0, system = 0] = stat.split(') ').at(-1)!.split(' ').slice(11, 13).map(Number)
  return 10 * (user + system)
}

/** Of all the browser's processes and, on Linux, the main process beside them, in milliseconds. */
export async function processorTime({
  page,
  launched,
}: {
  page: Page
  launched: LaunchedClient
}): Promise<number> {
  const session = await page.context().browser()!.newBrowserCDPSession()
  const { processInfo } = await session.send('SystemInfo.getProcessInfo')
  await session.detach()
  const main = await processorTimeOf(launched.process.pid)
  return processInfo.reduce((sum, { cpuTime }) => sum + 1000 * cpuTime, main)
}

/** The processor time that the page's main thread has used, in milliseconds. */
export async function taskClock(page: Page): Promise<() => Promise<number>> {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
  return async () => {
    const { metrics } = await devtools.send('Performance.getMetrics')
    return 1000 * metrics.find(({ name }) => name === 'TaskDuration')!.value
  }
}

/** One frame at 60 a second, in milliseconds. */
export const frameTime = 1000 / 60

/** From the page to the service and back, on a socket that does nothing else. */
export const bareRoundTrip = (page: Page, lessonid: string) =>
  page.evaluate(async lessonid => {
    const socket = new WebSocket('wss://www.lumora.example/wsapp/')
    await new Promise(resolve => socket.addEventListener('open', resolve))
    const sent = performance.now()
    socket.send(JSON.stringify({ op: 'detectlesson', lessonid }))
    await new Promise(resolve => socket.addEventListener('message', resolve))
    socket.close()
    return performance.now() - sent
  }, lessonid)
