/** npm run light-board -- --devtools=PORT [--press=CODE] [RECORDING]. See stand-ins/light-board/README.md. */
import { parseArgs } from 'node:util'
import { chromium } from 'playwright-core'
import { play, readRecording, sampleRecording, type Step } from '../stand-ins/light-board/recording'

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: { devtools: { type: 'string' }, press: { type: 'string' } },
})
/**
 * Without `--devtools` the port is `NaN`, so connecting fails and the message below appears.
 */
const address = `http://127.0.0.1:${Number(values.devtools)}`
const browser = await chromium.connectOverCDP(address).catch(() => undefined)
const pages = browser?.contexts().flatMap(context => context.pages())
// Other windows have the same page, but never the lesson.
const lessons = await Promise.all((pages ?? []).map(page => page.locator('.teacher-index').count()))
/**
 * Without a lesson `indexOf` gives -1, and `pages[-1]` is undefined.
 */
const page = pages?.[lessons.indexOf(1)]
if (!browser || !page) {
  console.error(
    'No lesson found. Start the client with `npm start -- --devtools=PORT`, and pass the same port here.',
  )
  process.exit(1)
}

async function dispatch(type: string, payload: unknown): Promise<void> {
  // The page evaluates this as source text, so the action is written into it as a JSON literal.
  await page!.evaluate(`bridge.send('store-dispatch', ${JSON.stringify({ type, payload })})`)
}

/**
 * `--press` takes precedence: a recording named beside it is not read.
 */
const steps: Step[] = values.press
  ? [{ wait: 0, type: 'setPaintEventMsg', payload: { event: Number(values.press) } }]
  : readRecording(positionals[0] ?? sampleRecording)
await dispatch('setFeatureFlags', { blackBoard: true })
await play(steps, dispatch)
// For a browser that was connected to, this only disconnects, so the client keeps running.
await browser.close()
