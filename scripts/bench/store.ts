import type { Bridge } from '@/shared/channels'
import { setTimeout as sleep } from 'node:timers/promises'
import { chromium, type Browser, type Page } from 'playwright-core'
import { launchClient } from '../launch'
import { median, processMemory, type Bench, type Figure } from './measure'

declare global {
  const bridge: Bridge
  interface Window {
    /** The changes that a page has received: number and time. */
    received: [number: number, at: number][]
  }
}

/** Opens the main window and three more, and sends changes from the first to all. */
export async function measure({ folder, service }: Bench): Promise<Figure[]> {
  const client = await launchClient({
    headless: !process.env['DISPLAY'],
    output: 'ignore',
    service,
    profile: folder,
  })
  try {
    await client.usable()
    const browser = await chromium.connectOverCDP(client.devtools)
    const { main, pages } = await openWindows(browser)
    const latency = await changeLatency(main, pages)
    const lost = await changesLost(main, pages)
    const memory = median(await processMemory(browser, 'renderer'))
    await browser.close()
    return [
      {
        what: `A change from one window to all of ${pages.length}`,
        measured: `${latency.toFixed(1)} ms`,
        wanted: 'under 5 ms',
      },
      { what: '1,000 changes a second for 3 s: missed or out of order', measured: `${lost}`, wanted: '0' },
      { what: 'Memory of a window', measured: memory ? `${Math.round(memory)} MB` : 'not measured' },
    ]
  } finally {
    await client.stop()
  }
}

async function openWindows(browser: Browser) {
  const ownPages = () =>
    browser
      .contexts()
      .flatMap(context => context.pages())
      .filter(page => page.url().includes('/teacher/index.html'))
  const [main] = ownPages()
  if (!main) throw new Error('There is no main window.')
  await sleep(4000) // the last channels are registered after 3 s
  for (const open of openings) {
    const before = ownPages().length
    await main.evaluate(open)
    while (ownPages().length === before) await sleep(50)
  }
  const pages = ownPages()
  for (const page of pages) await page.waitForFunction(() => performance.getEntriesByName('page-usable')[0])
  return { main, pages }
}

const openings = [
  () => bridge.send('show-thank-win'),
  () => bridge.send('index-open-setting', { router: 'help' }),
  () => bridge.send('open-webview', { lessonId: 1 }),
]

/** Makes each page record the changes it receives, with their times. */
async function listen(pages: Page[]): Promise<void> {
  for (const page of pages) {
    await page.evaluate(() => {
      const received: Window['received'] = (window.received = [])
      bridge.on('store', notice => {
        if (!('type' in notice) || notice.type !== 'director/setScreenActiveIndex') return
        received.push([notice.payload as number, performance.timeOrigin + performance.now()])
      })
    })
  }
}

const receivedBy = (pages: Page[]) => Promise.all(pages.map(page => page.evaluate(() => window.received)))

/** Sends numbered changes, `pause` milliseconds apart. Returns when each was sent. */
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
  await sleep(500)
  const others = await receivedBy(pages.filter(page => page !== main))
  return median(
    sent.map((at, number) => Math.max(...others.map(received => (received[number]?.[1] ?? NaN) - at))),
  )
}

/** A thousand changes a second, for three seconds: how many of them a window missed or got out of order. */
async function changesLost(main: Page, pages: Page[]): Promise<number> {
  await listen(pages)
  await send(main, 3000, 1)
  await sleep(1000)
  const all = await receivedBy(pages)
  return all
    .flatMap(received => Array.from({ length: 3000 }, (_, n) => received[n]?.[0] === n))
    .filter(ok => !ok).length
}
