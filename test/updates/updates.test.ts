import { mkdir, mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { freePort } from '../../scripts/launch'
import { installInto } from '../../scripts/pack'
import { Caller } from '../../service/caller'
import { startClient, type ClientUnderTest } from '../support/client'
import { mainPage, waitFor } from '../support/relaunched'

const patient = { timeout: 15_000, interval: 100 }

let folder: string
let devtools: number
let client: ClientUnderTest

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'installed-'))
  devtools = await freePort()
  const program = { file: installInto(folder), page: '/teacher/index.html' }
  client = await startClient({ program, devtools, args: ['--lang=zh-CN'] })
})
afterEach(async () => {
  await client.stop()
  await rm(folder, { recursive: true, force: true })
})

const resources = () => join(folder, 'resources')
const installed = async () =>
  (JSON.parse(await readFile(join(resources(), 'app/package.json'), 'utf8')) as { version: string }).version
const offer = (version: string, more = {}) =>
  new Caller(client.service.address).post('/_control/offer-update', { version, takes: 400, ...more })
const button = (name: string) => client.page.getByRole('button', { name, exact: true })
const tell = (message: string) => client.page.evaluate(`bridge.send(${message})`)
const said = (text: string) => client.output.filter(line => line.includes(text)).length

async function acceptUpdate(): Promise<void> {
  await tell(`'start-check-update'`)
  await button('立即更新').click()
}

/** What the client says of its version once it has started itself anew. */
const versionAfter = (before: string) =>
  waitFor(async () => {
    const page = await mainPage(devtools)
    const version = await page.evaluate(`bridge.invoke('index-fetch-version')`)
    await page.context().browser()?.close()
    return version !== before && version
  })

it('offers a new main version, downloads it as long as it is wanted, and installs it', async () => {
  const before = await installed()
  // Published while the client runs, and asked for in a window that closes before it is there.
  await offer('major', { takes: 4000 })
  await tell(`'index-open-setting', { router: 'aboutus' }`)
  const about = await client.window('#/aboutus')
  await about.getByRole('button', { name: '立即升级' }).click()
  await about.getByRole('button', { name: '立即更新' }).click()
  await about.getByText('正在下载更新').waitFor()
  await tell(`'index-close-setting'`)
  const percent = async () => Number.parseFloat(await client.page.locator('.progress span').innerText())
  await expect.poll(percent, patient).toBeGreaterThan(10)
  const early = await percent()
  await expect.poll(percent, patient).toBeGreaterThan(early)
  await tell(`'app-install'`) // too early: nothing is there yet
  await button('取消').click()
  await expect.poll(() => said('downloadUpdate: cancelled'), patient).toBe(1)
  expect(await installed()).toBe(before)

  await offer('major')
  await acceptUpdate()
  expect(await versionAfter(before)).toBe('7.0.0')
})

it('replaces the program’s folder for a smaller step, and leaves it alone when that fails', async () => {
  const faults = [
    { fault: 'cut', reason: 'terminated', left: ['app'] },
    { fault: 'signature', reason: 'signature does not verify', left: ['app', 'app.zip'] },
  ]
  for (const { fault, reason, left } of faults) {
    await offer('minor', { fault })
    await tell(`'app-partupdates'`)
    await expect.poll(() => said(reason), patient).toBe(1)
    expect(await readdir(resources())).toEqual(left)
    expect(await installed()).toBe('6.2.2')
  }

  await offer('minor')
  await acceptUpdate()
  expect(await versionAfter('6.2.2')).toBe('6.3.0')
})

it('leaves a lesson alone, and the client too when the teacher no longer wants what waits for the lesson’s end', async () => {
  const setLesson = (payload?: object) =>
    tell(`'store-dispatch', { type: 'setLesson', payload: ${JSON.stringify(payload)} }`)
  const pause = () => new Promise(resolve => setTimeout(resolve, 3500))
  for (const version of ['minor', 'major']) {
    await setLesson({ lessonid: 1 })
    await offer(version)
    await acceptUpdate()
    await client.page.getByText('授课结束后自动安装').waitFor()
    await button('取消').click()
    await setLesson()
    await pause()
    expect(await installed()).toBe('6.2.2')
    expect(said('main-renderer-ready')).toBe(1)
  }

  await setLesson({ lessonid: 1 })
  await acceptUpdate()
  await client.page.getByText('授课结束后自动安装').waitFor()
  await pause()
  expect(await installed()).toBe('6.2.2')
  await setLesson()
  expect(await versionAfter('6.2.2')).toBe('7.0.0')
})

it('takes the way of the installer where the program’s folder is not the teacher’s to change', async () => {
  await mkdir(join(resources(), 'app.zip'))
  await offer('minor')
  await acceptUpdate()
  expect(await versionAfter('6.2.2')).toBe('6.3.0')
  expect(said('downloadUpdate: complete')).toBe(1)
})
