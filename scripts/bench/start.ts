/*
 * Measures how long the client takes to show a usable first page, and how much script that page
 * loads. Each reading launches a program, attaches to it over the DevTools protocol, takes one
 * value from its main page and stops it again. The client and an empty program go through the same
 * steps, so their times can be compared. The script size comes from one more launch of the client,
 * after the timed ones.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { chromium, type Page } from 'playwright-core'
import { build } from 'vite'
import { nodeConfig } from '../../vite.config.ts'
import { clientIn, launchClient, type LaunchOptions } from '../launch'
import { snapshotBuild } from '../snapshot'
import { compare, ratio, type Bench, type Figure } from './measure'

const emptyProgram = { file: 'out/bench/empty-main.js', page: 'empty.html' }

export async function measure({ folder, service }: Bench): Promise<Figure[]> {
  await build(nodeConfig('scripts/bench/empty-main.ts', 'out/bench', 'es'))
  const options: LaunchOptions = { headless: !process.env['DISPLAY'], output: 'ignore', service }
  // Each program keeps a profile of its own through all its starts, so neither finds the other's
  // data.
  const client = { ...options, profile: join(folder, 'client'), program: clientIn(snapshotBuild()) }
  const empty = { ...options, profile: join(folder, 'empty'), program: emptyProgram }
  const starts = await compare(
    () => startTime(client),
    () => startTime(empty),
  )
  return [
    {
      what: 'Start to a usable first page, against an empty page in the same shell',
      measured: ratio(starts),
      wanted: 'at most 1.5 times',
    },
    {
      what: 'Script that the first page loads, compressed',
      measured: `${(await firstPageSize(client)).toFixed(1)} KB`,
      wanted: 'at most 250 KB',
    },
  ]
}

/** Milliseconds from the command until the page can be used and its content is drawn. */
async function startTime(options: LaunchOptions): Promise<number> {
  const started = Date.now()
  // Both values are wall-clock times, so they can be subtracted across processes: a command at
  // 10,000 and content at 10,750 give 750 ms. The page's value is the time of the paint, so
  // attaching and stopping don't count.
  return (await inFirstPage(options, timeOfContent)) - started
}

const firstPageSize = (options: LaunchOptions) => inFirstPage(options, firstScripts)

async function inFirstPage<T>(options: LaunchOptions, read: (page: Page) => Promise<T>): Promise<T> {
  const client = await launchClient(options)
  try {
    await client.usable()
    const browser = await chromium.connectOverCDP(client.devtools)
    const pages = browser.contexts().flatMap(context => context.pages())
    // A program that names no page is expected to open the teacher's.
    const main = pages.find(page => page.url().includes(options.program?.page ?? '/teacher/index.html'))
    if (!main) throw new Error('There is no main window.')
    const result = await read(main)
    await browser.close()
    return result
  } finally {
    await client.stop()
  }
}

/** Both pages set their mark before the frame that shows their content. */
const timeOfContent = (page: Page) =>
  page.evaluate(async () => {
    const usable = performance.getEntriesByName('page-usable')[0]!.startTime
    const drawn = await new Promise<number>(resolve => {
      const observer = new PerformanceObserver(list => {
        // `buffered` also delivers paints from before the observer existed, so those earlier than
        // the mark must be passed over. Only one at or after it settles the promise.
        const first = list.getEntries().find(entry => entry.startTime >= usable)
        if (first) resolve(first.startTime)
      })
      observer.observe({ type: 'largest-contentful-paint', buffered: true })
    })
    return performance.timeOrigin + drawn
  })

/** All script that the main window has loaded by the time it can be used, compressed, in KB. */
async function firstScripts(page: Page): Promise<number> {
  const addresses = await page.evaluate(() => {
    // Without a mark, all scripts loaded so far count.
    const usable = performance.getEntriesByName('page-usable')[0]?.startTime ?? Infinity
    const loaded = performance.getEntriesByType('resource') as PerformanceResourceTiming[]
    return loaded.filter(entry => entry.startTime < usable).map(entry => entry.name)
  })
  const files = addresses
    .map(address => new URL(address).pathname)
    .filter(path => path.startsWith('/out/renderer/') && path.endsWith('.js'))
  // The path begins with a slash, so the dot makes it relative to the working directory, which
  // must be the project's root.
  const sizes = await Promise.all(files.map(async file => gzipSync(await readFile(`.${file}`)).length))
  return sizes.reduce((sum, size) => sum + size, 0) / 1024
}
