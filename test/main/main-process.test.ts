/*
 * Covers the life of the client as a process: a second start, restarts, crashes of a page or of
 * the browser, and its end. What has to survive is looked up after a restart in the state, the
 * cookies or the stored file, and what must not survive is looked up there too. After a crash the
 * first page object is of no use, so a test connects again before it goes on.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { freePort, usesElectron } from '../../scripts/launch'
import { storeState } from '../support/client'
import { crash, crashBrowser } from '../support/crash'
import { expect, it } from '../support/fixtures'
import { mainPage } from '../support/relaunched'
import { waitFor } from '../support/waiting'

/** `client.send` for a page that has replaced the client's first one. */
const send = (page: Page, ...message: unknown[]) =>
  page.evaluate(`bridge.send(...${JSON.stringify(message)})`)

it('a second start hands its link to the first and ends; one that asks for it ends both', async ({
  client,
}) => {
  const link = 'lumora://join?env=0&code=ABCDE'
  await client.startAgain(link)
  await expect.poll(client.state).toMatchObject({ deepLinks: link })
  await client.startAgain('--relaunch=addin')
  expect(await client.ended()).toBe(0)
})

it('every window sees a change, and it survives a restart with its secrets encrypted', async ({ client }) => {
  // Waiting starts before the message is sent, so a window that opens at once is not missed.
  const opening = client.page.context().waitForEvent('page')
  await client.send('show-thank-win')
  const credits = await opening
  await credits.waitForFunction(() => 'bridge' in window)
  // The listener leaves the payload on the window, where a later poll can read it. `void` keeps
  // the result of `on` from being passed back to the test.
  await credits.evaluate(
    `void bridge.on('store', notice => notice.type === 'setAuth' && (window.heard = notice.payload))`,
  )
  // The window is sent changes only once it has joined the store.
  await storeState(credits)
  await client.dispatch('setAuth', 'lesson-token')
  await expect.poll(() => credits.evaluate('window.heard')).toBe('lesson-token')

  await client.restart()
  expect(await client.state()).toMatchObject({ auth: 'lesson-token' })
  expect(await readFile(join(client.profile, 'client/store.json'), 'utf8')).not.toContain('lesson-token')
})

it('on a shared computer the teacher is signed out when the client ends', async ({ client }) => {
  const cookie = { name: 'sid', value: 'a-session', domain: 'www.lumora.example', path: '/', secure: true }
  const cookies = async () => (await client.page.context().cookies()).map(({ value }) => value)
  // An expiry an hour ahead makes this a lasting cookie. Without one it would end with the
  // browser, and the first restart below could not keep it.
  await client.page.context().addCookies([{ ...cookie, expires: Date.now() / 1000 + 3600 }])
  // The message is repeated until the client has taken the cookie's value into its state.
  await waitFor(async () => {
    await client.send('teacher-preload')
    return (await client.state())['sid'] === cookie.value
  })
  await client.restart()
  // An ordinary restart keeps the cookie, so its absence further down is due to the shared
  // computer alone.
  expect(await cookies()).toEqual([cookie.value])

  await client.dispatch('setNormalSet', { shareddesktop: true })
  await expect.poll(client.state).toMatchObject({ normalSet: { shareddesktop: true } })
  await client.restart()
  expect(await cookies()).toEqual([])
  expect(await client.state()).toMatchObject({ sid: '' })
})

it('a link that leads out of the client opens in the system’s browser, if it is a web address', async ({
  rig,
}) => {
  const opened = await rig.fakeProgram('xdg-open')
  const client = await rig.client()

  await client.page.evaluate(`open('https://www.lumora.example/help?a=1&b=$(id)')`)
  // This address is missing from the list expected below, so opening it would make the comparison
  // fail.
  await client.send('open-external', 'file:///etc/passwd')
  await client.send('open-external', 'https://www.lumora.example/download')
  await client.page.evaluate(`void (location.href = 'https://www.lumora.example/')`)
  // The programs may start in any order, so the addresses are sorted before they are compared.
  await expect
    .poll(async () => (await opened()).sort())
    .toEqual([
      'https://www.lumora.example/',
      'https://www.lumora.example/download',
      'https://www.lumora.example/help?a=1&b=$(id)',
    ])
  expect(client.page.url()).toContain('/teacher/index.html')
})

it('a hidden page that crashes is reloaded; a visible one that no longer answers relaunches the client', async ({
  rig,
}) => {
  const devtools = await freePort()
  const client = await rig.client({ devtools })
  let ended = false
  // The flag can be read at any moment without waiting, which shows that the process is still the
  // first one after each recovery.
  void client.ended().then(() => (ended = true))

  await client.send('hide-main-window')
  // Asking for the state takes a way through the client and back, so the hiding can be handled
  // before the page crashes.
  await client.state()
  await crash(client.page)
  const again = await mainPage(devtools)
  expect(ended).toBe(false)

  await send(again, 'show-main-window')
  await storeState(again)
  // The listener is attached before the page is blocked, so the end of the browser cannot be
  // missed.
  const gone = new Promise(done => again.context().browser()?.once('disconnected', done))
  // The loop never returns, so it is not awaited. The call fails when the browser goes, and that
  // failure is expected.
  again.evaluate('for (;;);').catch(() => {})
  await gone
  const relaunched = await mainPage(devtools)
  expect(ended).toBe(false)
  await send(relaunched, 'win-close', {})
  expect(await client.ended()).toBe(0)
})

it('is back and offers the lesson after Chromium has crashed, and gives up on one that fails at its start', async ({
  skip,
  rig,
  inLesson,
}) => {
  skip(usesElectron, 'needs a browser apart from the main process, which Electron has not')
  await sleep(10_000) // sooner it would be a failed start
  await crashBrowser(inLesson.page)
  await inLesson.reattach()
  await inLesson.button('进入课堂').first().waitFor()

  const failed = await rig.client({ env: { LUMORA_CHROMIUM: '/bin/false' } }).catch(String)
  // `/bin/false` ends as soon as it starts. Exactly one message means that the client did not try
  // again and again.
  expect(String(failed).match(/Chromium has ended unexpectedly/g)).toHaveLength(1)
})

it('keeps what the add-in on macOS asks for, and ends with its main window there too', async ({ rig }) => {
  const client = await rig.client({
    env: { LUMORA_PLATFORM: 'darwin' },
    args: ['op=newlesson,title=T,path=P'],
  })
  // The request has to be in the log before the window is closed, or the client could end without
  // having dealt with it.
  await waitFor(async () => client.output.some(line => line.includes('newlesson')))
  await client.send('win-close', {})
  expect(await client.ended()).toBe(0)
})

it('shows the whole login page on a small display with enlarged text', async ({ rig }) => {
  await rig.screen('1366x768')
  const { page, button } = await rig.client({ args: ['--force-device-scale-factor=1.5'] })
  const help = (await button('寻求帮助').boundingBox())!
  // At a scale of 1.5, the 768 pixels of the display are 512 in the page's own units. The lower
  // edge of the button must lie above the limit of what is available of them.
  expect(help.y + help.height).toBeLessThan(await page.evaluate(() => screen.availHeight))
})
