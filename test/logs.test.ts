/*
 * Lets four windows of one client write to the log at the same moment, then reads the files back.
 * No line may be lost, torn or out of its window's order, even though the log is moved to archives
 * meanwhile. Opening the windows comes first and takes patience, and the writing starts when all
 * four are usable.
 */
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, expect, it } from 'vitest'
import { startClient, type ClientUnderTest } from './client'

const patient = { timeout: 10_000, interval: 200 }

let client: ClientUnderTest
// `client` is still undefined if the start itself failed, and then there is nothing to stop.
afterEach(() => client?.stop())

it('keeps every line of four windows that write at once, whole and in its order', async () => {
  client = await startClient()
  // What opens windows gets its channels a little later than the page.
  await expect.poll(() => client.page.evaluate(`bridge.invoke('index-fetch-version')`), patient).toBeTruthy()
  await client.page.evaluate(`bridge.send('index-open-setting', { router: 'aboutus' })`)
  await client.page.evaluate(`bridge.send('show-thank-win')`)
  const windows = [client.page, await client.window('aboutus'), await client.window('thank')]
  await expect
    .poll(() => {
      // Sent again at each try, because a message that comes before its channel is ready opens
      // nothing.
      void client.page.evaluate(`bridge.send('open-webview', { lessonId: '1' })`)
      return client.page
        .context()
        .pages()
        .find(page => page.url().includes('studentv2'))
    }, patient)
    .toBeTruthy()
  windows.push(await client.window('studentv2'))
  for (const page of windows) {
    await page.waitForFunction(`performance.getEntriesByName('page-usable').length > 0`)
  }

  // Four windows with 600 lines of more than 600 characters make over 1.44 million characters.
  const lines = 600
  // Long enough for the file to be put away more than once while they write.
  const write = (window: number) =>
    `for (let n = 0; n < ${lines}; n++) console.log('w${window} ' + n + '.' + 'x'.repeat(600) + '!')`
  await Promise.all(windows.map((page, window) => page.evaluate(write(window))))

  const folder = join(client.profile, 'Documents/Lumora')
  const written = async () => {
    const names = (await readdir(folder)).filter(name => name.startsWith('renderer'))
    // Archives carry their time in their names, so this is the order in which they were written.
    const order = [...names.filter(name => name !== 'renderer.log').sort(), 'renderer.log']
    const texts = await Promise.all(order.map(name => readFile(join(folder, name), 'utf8')))
    return { archives: names.length - 1, text: texts.join('') }
  }
  // The pattern spans a line from start to end, so one that is cut or mixed with another isn't
  // counted, and the total stays below 2400.
  const whole = (text: string) =>
    [...text.matchAll(/^\[[-\d]+ [:.\d]+\] \[info\] w(\d) (\d+)\.x{600}!$/gm)].map(([, w, n]) => [
      w,
      Number(n),
    ])
  await expect.poll(async () => whole((await written()).text).length, patient).toBe(4 * lines)
  const { archives, text } = await written()
  // Without at least two archives the test would say nothing about lines written while a file is
  // put away.
  expect(archives).toBeGreaterThan(1)
  const inOrder = Array.from({ length: lines }, (_, n) => n)
  for (const window of ['0', '1', '2', '3']) {
    // Lines of different windows may alternate freely. Picked out by window, the numbers must run
    // from 0 to 599 with no gap or repeat.
    expect(whole(text).flatMap(([w, n]) => (w === window ? [n] : []))).toEqual(inOrder)
  }
})
