import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterEach, expect, it } from 'vitest'
import { freePort } from '../../scripts/launch'
import { startClient, type ClientUnderTest } from '../support/client'
import { mainPage, waitFor } from '../support/relaunched'

let client: ClientUnderTest
afterEach(() => client?.stop())

const tell = (page: Page, ...message: unknown[]) =>
  page.evaluate(`bridge.send(...${JSON.stringify(message)})`)

/** The shared state as the main process has it now. */
const state = (page: Page) =>
  page.evaluate(`new Promise(got => {
    const stop = bridge.on('store', notice => {
      if (!('state' in notice)) return
      stop()
      got(notice.state)
    })
    bridge.send('store-join')
  })`) as Promise<Record<string, unknown>>

it('a second start hands its link to the first and ends; one that asks for it ends both', async () => {
  client = await startClient()
  const link = 'lumora://join?env=0&code=ABCDE'
  await client.startAgain(link)
  expect(await state(client.page)).toMatchObject({ deepLinks: link })
  await client.startAgain('--relaunch=addin')
  expect(await client.ended()).toBe(0)
})

it('every window sees a change, and it outlasts the client with its secrets out of sight', async () => {
  client = await startClient()
  const opening = client.page.context().waitForEvent('page')
  await tell(client.page, 'show-thank-win')
  const credits = await opening
  await credits.waitForFunction(() => 'bridge' in window)
  const heard = credits.evaluate(
    `new Promise(heard => bridge.on('store', notice => notice.type === 'setAuth' && heard(notice.payload)))`,
  )
  await tell(client.page, 'store-dispatch', { type: 'setAuth', payload: 'lesson-token' })
  expect(await heard).toBe('lesson-token')

  await client.restart()
  expect(await state(client.page)).toMatchObject({ auth: 'lesson-token' })
  expect(await readFile(join(client.profile, 'client/store.json'), 'utf8')).not.toContain('lesson-token')
})

it('on a shared computer the teacher is signed out when the client ends', async () => {
  client = await startClient()
  const cookie = { name: 'sid', value: 'a-session', domain: 'www.lumora.example', path: '/', secure: true }
  const cookies = async () => (await client.page.context().cookies()).map(({ value }) => value)
  await client.page.context().addCookies([{ ...cookie, expires: Date.now() / 1000 + 3600 }])
  await waitFor(async () => {
    await tell(client.page, 'teacher-preload')
    return (await state(client.page))['sid'] === cookie.value
  })
  await client.restart()
  expect(await cookies()).toEqual([cookie.value])

  await tell(client.page, 'store-dispatch', { type: 'setNormalSet', payload: { shareddesktop: true } })
  await client.restart()
  expect(await cookies()).toEqual([])
  expect(await state(client.page)).toMatchObject({ sid: '' })
})

it('a link that leads out of the client opens in the system’s browser, if it is a web address', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'browser-'))
  const script = `#!/bin/sh\nfor item; do echo "$item" >> ${folder}/opened; done\n`
  await writeFile(join(folder, 'xdg-open'), script, { mode: 0o755 })
  client = await startClient({ env: { PATH: `${folder}:${process.env['PATH']}` } })

  await client.page.evaluate(`open('https://www.lumora.example/help?a=1&b=$(id)')`)
  await tell(client.page, 'open-external', 'file:///etc/passwd')
  await tell(client.page, 'open-external', 'https://www.lumora.example/download')
  await client.page.evaluate(`void (location.href = 'https://www.lumora.example/')`)
  const opened = await waitFor(async () => {
    const lines = (await readFile(join(folder, 'opened'), 'utf8')).trim().split('\n')
    return lines.length === 3 ? lines : undefined
  })
  expect(opened.sort()).toEqual([
    'https://www.lumora.example/',
    'https://www.lumora.example/download',
    'https://www.lumora.example/help?a=1&b=$(id)',
  ])
  expect(client.page.url()).toContain('/teacher/index.html')
  await rm(folder, { recursive: true })
})

it('a page that dies unseen loads again; in front of the teacher the whole client starts anew', async () => {
  const devtools = await freePort()
  client = await startClient({ devtools })
  let ended = false
  void client.ended().then(() => (ended = true))

  await tell(client.page, 'hide-main-window')
  await state(client.page)
  await crash(client.page)
  const again = await mainPage(devtools)
  expect(ended).toBe(false)

  await tell(again, 'show-main-window')
  await state(again)
  const gone = new Promise(done => again.context().browser()?.once('disconnected', done))
  await crash(again)
  await gone
  const anew = await mainPage(devtools)
  expect(ended).toBe(false)
  await tell(anew, 'win-close', {})
  expect(await client.ended()).toBe(0)
})

it('keeps what the add-in on macOS asks for, and ends with its main window there too', async () => {
  client = await startClient({ env: { LUMORA_PLATFORM: 'darwin' }, args: ['op=newlesson,title=T,path=P'] })
  await waitFor(async () => client.output.some(line => line.includes('newlesson')))
  await tell(client.page, 'win-close', {})
  expect(await client.ended()).toBe(0)
})

async function crash(page: Page): Promise<void> {
  const session = await page.context().newCDPSession(page)
  const crashed = page.waitForEvent('crash')
  session.send('Page.crash').catch(() => {})
  await crashed
}
