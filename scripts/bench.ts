/**
 * npm run bench: how fast and how large the client is, mostly as ratios, so that a busy machine does not
 * matter. The table goes to docs/performance.md.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { chromium, type Browser, type Page } from 'playwright-core'
import { build } from 'vite'
import type { Bridge } from '@/shared/channels'
import { nodeConfig } from '../vite.config.ts'
import { buildAll } from './build'
import { launchClient, launchService, type LaunchOptions } from './launch'

declare global {
  const bridge: Bridge
  interface Window {
    /** The changes a page was told of: number and time. */
    heard: [number: number, at: number][]
  }
}

const rounds = 7
const emptyProgram = { file: 'out/bench/empty-main.js', page: 'empty.html' }

await buildAll()
await build(nodeConfig('scripts/bench/empty-main.ts', 'out/bench', 'es'))
const folder = await mkdtemp(join(tmpdir(), 'lumora-bench-'))
const service = await launchService(join(folder, 'service'))

const median = (numbers: number[]) => numbers.toSorted((a, b) => a - b)[numbers.length >> 1] ?? NaN
const options: LaunchOptions = { headless: !process.env['DISPLAY'], output: 'ignore', service }

/** Milliseconds from the command to a page that can be used, on a profile that has been used before. */
async function startTime(name: string, program?: LaunchOptions['program']): Promise<number> {
  const started = Date.now()
  const client = await launchClient({ ...options, profile: join(folder, name), program })
  const usable = await client.usable()
  await client.stop()
  return usable - started
}

/** Both kinds in turn, so that whatever else the machine does meets them alike. */
async function measureStarts() {
  const client: number[] = []
  const empty: number[] = []
  for (let round = 0; round <= rounds; round++) {
    const times = [await startTime('client'), await startTime('empty', emptyProgram)] as const
    if (round === 0) continue // the first start fills caches
    client.push(times[0])
    empty.push(times[1])
  }
  return { client: median(client), empty: median(empty) }
}

/** Opens the main window and three more, and sends changes from the first to all. */
async function measureStore() {
  const client = await launchClient({ ...options, profile: join(folder, 'store') })
  await client.usable()
  const browser = await chromium.connectOverCDP(client.devtools)
  const ownPages = () =>
    browser
      .contexts()
      .flatMap(context => context.pages())
      .filter(page => page.url().includes('/teacher/index.html'))
  const [main] = ownPages()
  if (!main) throw new Error('There is no main window.')
  await new Promise(next => setTimeout(next, 4000)) // the last channels are registered after 3 s
  for (const open of openings) {
    const before = ownPages().length
    await main.evaluate(open)
    while (ownPages().length === before) await new Promise(next => setTimeout(next, 50))
  }
  const pages = ownPages()
  for (const page of pages) await page.waitForFunction(() => performance.getEntriesByName('page-usable')[0])
  const measured = {
    windows: pages.length,
    scripts: await firstScripts(main),
    latency: await changeLatency(main, pages),
    lost: await changesLost(main, pages),
    memory: await windowMemory(browser),
  }
  await browser.close()
  await client.stop()
  return measured
}

const openings = [
  () => bridge.send('show-thank-win'),
  () => bridge.send('index-open-setting', { router: 'help' }),
  () => bridge.send('open-webview', { lessonId: 1 }),
]

/** Numbers every change in its payload and lets each page keep what it hears, and when. */
async function listen(pages: Page[]): Promise<void> {
  for (const page of pages) {
    await page.evaluate(() => {
      const heard: Window['heard'] = (window.heard = [])
      bridge.on('store', notice => {
        if (!('type' in notice) || notice.type !== 'director/setScreenActiveIndex') return
        heard.push([notice.payload as number, performance.timeOrigin + performance.now()])
      })
    })
  }
}

const heardBy = (pages: Page[]) => Promise.all(pages.map(page => page.evaluate(() => window.heard)))

/** Sends so many changes, so many milliseconds apart; gives when each left. */
const send = (page: Page, count: number, pause: number) =>
  page.evaluate(
    async ([count, pause]) => {
      const sent: number[] = []
      const started = performance.now()
      for (let number = 0; number < count; number++) {
        while (performance.now() < started + number * pause) await new Promise(next => setTimeout(next))
        sent.push(performance.timeOrigin + performance.now())
        bridge.send('store-dispatch', { type: 'director/setScreenActiveIndex', payload: number })
      }
      return sent
    },
    [count, pause] as const,
  )

/** From a dispatch in one window until the last of the others has the change. */
async function changeLatency(main: Page, pages: Page[]): Promise<number> {
  await listen(pages)
  const sent = await send(main, 200, 20)
  await new Promise(next => setTimeout(next, 500))
  const others = await heardBy(pages.filter(page => page !== main))
  return median(sent.map((at, number) => Math.max(...others.map(heard => (heard[number]?.[1] ?? NaN) - at))))
}

/** A thousand changes a second, for three seconds: how many of them a window missed or got out of order. */
async function changesLost(main: Page, pages: Page[]): Promise<number> {
  await listen(pages)
  await send(main, 3000, 1)
  await new Promise(next => setTimeout(next, 1000))
  const all = await heardBy(pages)
  return all.flatMap(heard => Array.from({ length: 3000 }, (_, n) => heard[n]?.[0] === n)).filter(ok => !ok)
    .length
}

/** What a page's process holds for itself, in MB. Only Linux tells. */
async function windowMemory(browser: Browser): Promise<number | undefined> {
  if (process.platform !== 'linux') return undefined
  const session = await browser.newBrowserCDPSession()
  const { processInfo } = await session.send('SystemInfo.getProcessInfo')
  const renderers = processInfo.filter(({ type }) => type === 'renderer')
  const sizes = await Promise.all(
    renderers.map(async ({ id }) => {
      const rollup = await readFile(`/proc/${id}/smaps_rollup`, 'utf8').catch(() => '')
      return Number(/^Pss:\s+(\d+)/m.exec(rollup)?.[1] ?? 0) / 1024
    }),
  )
  return median(sizes)
}

/** All script that the main window has loaded by the time it can be used, compressed, in KB. */
async function firstScripts(page: Page): Promise<number> {
  const addresses = await page.evaluate(() => {
    const usable = performance.getEntriesByName('page-usable')[0]?.startTime ?? Infinity
    const loaded = performance.getEntriesByType('resource') as PerformanceResourceTiming[]
    return loaded.filter(entry => entry.startTime < usable).map(entry => entry.name)
  })
  const files = addresses
    .map(address => new URL(address).pathname)
    .filter(path => path.startsWith('/out/renderer/') && path.endsWith('.js'))
  const sizes = await Promise.all(files.map(async file => gzipSync(await readFile(`.${file}`)).length))
  return sizes.reduce((sum, size) => sum + size, 0) / 1024
}

const starts = await measureStarts()
const store = await measureStore()
await service.stop()
await rm(folder, { recursive: true, force: true })

const rows = [
  ['What', 'Measured', 'Wanted'],
  ['---', '---', '---'],
  [
    'Start to a usable first page, against an empty page in the same shell',
    `${(starts.client / starts.empty).toFixed(2)} times (${Math.round(starts.client)} to ${Math.round(starts.empty)} ms)`,
    'at most 2 times',
  ],
  [`A change from one window to all of ${store.windows}`, `${store.latency.toFixed(1)} ms`, 'under 5 ms'],
  ['1,000 changes a second for 3 s: missed or out of order', `${store.lost}`, '0'],
  ['Script that the first page loads, compressed', `${Math.round(store.scripts)} KB`, 'at most 300 KB'],
  ['Memory of a window, in the median', store.memory ? `${Math.round(store.memory)} MB` : 'not measured', ''],
]
const table = rows.map(row => `| ${row.join(' | ')} |`).join('\n')
console.log(table)
const display = process.env['DISPLAY'] ? 'on a display' : 'headless'
await writeFile(
  'docs/performance.md',
  `# Speed\n\nWritten by \`npm run bench\` on ${new Date().toISOString().slice(0, 10)}, ${display}. Medians; the ratios hold on a busy machine too.\n\n${table}\n`,
)
