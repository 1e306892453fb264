/*
 * Runs a real client and then reads the log files it has left in its profile. One test has several
 * windows write at once and proves from the files on disk that no line is lost, torn or out of
 * order across a rotation. The other goes through a day's work, exports the logs and searches the
 * archive for each credential that the service has recorded for the same session. The service's
 * record is therefore read last, when all of that traffic is over.
 */
import { unzipSync } from 'fflate'
import { readdir, readFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { expect, it } from '../support/fixtures'
import { enterLesson } from '../support/lesson'
import type { School } from '../support/school'

it('keeps every line of four windows that write at once, whole and in its order', async ({ client }) => {
  // The channels that open windows are registered shortly after the page has loaded.
  await expect.poll(() => client.invoke('index-fetch-version')).toBeTruthy()
  await client.send('index-open-setting', { router: 'aboutus' })
  await client.send('show-thank-win')
  const windows = [client.page, await client.window('aboutus'), await client.window('thank')]
  await expect
    .poll(() => {
      // The message is sent again on each try, because one that comes to nothing would otherwise
      // leave the poll waiting for a window that never opens.
      void client.send('open-webview', { lessonId: '1' })
      return client.page
        .context()
        .pages()
        .find(page => page.url().includes('studentv2'))
    })
    .toBeTruthy()
  windows.push(await client.window('studentv2'))
  for (const page of windows) {
    await page.waitForFunction(() => performance.getEntriesByName('page-usable').length > 0)
  }

  // Four windows with 600 lines of more than 600 characters each make over 1.44 million
  // characters.
  const lines = 600
  // Long enough for the file to be rotated more than once while they write.
  const write = (window: number) =>
    `for (let n = 0; n < ${lines}; n++) console.log('w${window} ' + n + '.' + 'x'.repeat(600) + '!')`
  // The four loops are started without waiting for one another, so their lines compete for the
  // same file.
  await Promise.all(windows.map((page, window) => page.evaluate(write(window))))

  const folder = join(client.profile, 'Documents/Lumora')
  const written = async () => {
    const names = (await readdir(folder)).filter(name => name.startsWith('renderer'))
    // Archives carry their time in their names, so this is the order in which they were written.
    const order = [...names.filter(name => name !== 'renderer.log').sort(), 'renderer.log']
    const texts = await Promise.all(order.map(name => readFile(join(folder, name), 'utf8')))
    // One of the names is the live file, so three files mean two archives.
    return { archives: names.length - 1, text: texts.join('') }
  }
  const whole = (text: string) =>
    [...text.matchAll(/^\[[-\d]+ [:.\d]+\] \[info\] w(\d) (\d+)\.x{600}!$/gm)].map(([, w, n]) => [
      w,
      Number(n),
    ])
  await expect.poll(async () => whole((await written()).text).length).toBe(4 * lines)
  const { archives, text } = await written()
  expect(archives).toBeGreaterThan(1)
  const inOrder = Array.from({ length: lines }, (_, n) => n)
  for (const window of ['0', '1', '2', '3']) {
    // Nothing is sorted here, so a swapped pair such as 4, 3 fails just as a missing or doubled
    // number does.
    expect(whole(text).flatMap(([w, n]) => (w === window ? [n] : []))).toEqual(inOrder)
  }
})

it('exports the logs of a day into the chosen folder, without any credentials in them', async ({
  rig,
  school,
}) => {
  const chosen = await rig.folder()
  const opened = await rig.fakeProgram('xdg-open')
  // The headless shell writes no crash dumps.
  const client = await rig.client({ env: { LUMORA_CHROMIUM: '' } })
  const { page } = client

  // In the morning with a password …
  await page.getByRole('button', { name: '确定' }).click()
  await page.getByRole('button', { name: '账密登录' }).click()
  await page.getByRole('tab', { name: '手机登录' }).click()
  await page.locator('.field input').first().fill('13800000002')
  await page.getByPlaceholder('输入密码').fill('lumora2026')
  await page.keyboard.press('Enter')
  await page.frameLocator('iframe').getByRole('button', { name: '我不是机器人' }).click()
  // … into a lesson that runs …
  await page.waitForURL(/#\/(index)?$/)
  await enterLesson(client)
  await page.waitForTimeout(3000)
  // … a picture for the class …
  await client.open('/gallery')
  const picture = Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
    'base64',
  )
  await page
    .locator('input[type=file]')
    .setInputFiles({ name: 'a.png', mimeType: 'image/png', buffer: picture })
  await page.locator('img.stored').waitFor()
  // … and home.
  await page.evaluate(`request.post(API.logout)`)
  await page.evaluate(`bridge.send('user-logout')`)

  const folder = join(client.profile, 'Documents/Lumora')
  const other = await page.context().newPage()
  const session = await page.context().newCDPSession(other)
  // A page of its own is crashed, so that the client's page is still there to export. The command
  // may fail along with its page, so the dump on disk is awaited instead of an answer.
  session.send('Page.crash').catch(() => {})
  const dumps = async () => (await readdir(folder, { recursive: true })).filter(name => name.endsWith('.dmp'))
  await expect.poll(async () => (await dumps()).length).toBe(1)

  // This is not awaited yet: it settles only once a folder is chosen in the window it opens, and
  // waiting here would block the test for good.
  const exported = page.evaluate(`bridge.invoke('export-logs')`)
  const picker = await client.window('/dialog')
  await expect.poll(() => picker.title()).toBe('选择日志保存位置')
  await picker.getByRole('textbox').fill(chosen)
  // The window may be gone before the key is released.
  await picker.keyboard.press('Enter').catch(() => {})
  expect(await exported).toBe(chosen)
  await expect.poll(opened).toEqual([chosen])

  const files = unzipSync(await readFile(join(chosen, 'LumoraLog.zip')))
  expect(Object.keys(files).sort()).toEqual([basename((await dumps())[0]!), 'main.log', 'renderer.log'])
  const logs = Object.values(files)
    .map(file => Buffer.from(file).toString())
    .join('\n')
  // An archive without text would pass the search for secrets below, so a known line has to be
  // there first.
  expect(logs).toContain('main-renderer-ready')

  const secrets = await credentialsSeen(school)
  // The password is in the set from the start, so this asks for at least four more that were found
  // in the traffic.
  expect(secrets.size).toBeGreaterThan(4)
  for (const secret of secrets) expect(logs).not.toContain(secret)
})

/** Every credential that has gone between client and service, as the service has seen it. */
async function credentialsSeen(school: School): Promise<Set<string>> {
  // As one JSON text, the log can be searched without knowing where in a record a credential
  // stands. The patterns ask for eight characters or more, because an empty match is contained in
  // every text and would fail the test.
  const text = JSON.stringify(await school.log())
  const found = [
    ...text.matchAll(/\bsid=([\w%.-]{8,})/g),
    ...text.matchAll(/Bearer ([\w.-]{8,})/g),
    ...text.matchAll(/"[\w-]*(?:token|auth|crypt)":"([^"]{8,})"/gi),
    ...text.matchAll(/UpToken ([^"]{8,})/g),
  ]
  return new Set(['lumora2026', ...found.map(([, secret = '']) => secret)])
}
