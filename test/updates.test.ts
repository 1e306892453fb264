/*
 * Installs the client into a temporary folder for each test and lets it update itself from there.
 * An update is offered through the service's control address and accepted in the client. The
 * outcome is read from the package file on disk, from the client's output, and from the relaunched
 * client by way of its DevTools port.
 */
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { freePort } from '../scripts/launch'
import { installInto } from '../scripts/pack'
import { Caller } from '../service/caller'
import { startClient, type ClientUnderTest } from './client'
import { mainPage, waitFor } from './relaunched'

const patient = { timeout: 15_000, interval: 100 }

let folder: string
/**
 * Kept for the whole test, because the relaunched client is looked up through this port.
 */
let devtools: number
let client: ClientUnderTest

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'installed-'))
  devtools = await freePort()
  const program = { file: installInto(folder), page: '/teacher/index.html' }
  client = await startClient({ program, devtools })
})
afterEach(async () => {
  // The client has to stop before its folder is removed under it.
  await client.stop()
  await rm(folder, { recursive: true, force: true })
})

/**
 * A function, since `folder` gets its value only before each test.
 */
const resources = () => join(folder, 'resources')
const installed = async () =>
  (JSON.parse(await readFile(join(resources(), 'app/package.json'), 'utf8')) as { version: string }).version
/**
 * What is passed in `more` comes last, so `takes: 3000` replaces the 400 given here.
 */
const offer = (version: string, more = {}) =>
  new Caller(client.service.address).post('/_control/offer-update', { version, takes: 400, ...more })
const button = (name: string) => client.page.getByRole('button', { name, exact: true })
/**
 * The message is source text put between the brackets, so a name needs its own quotes and further
 * arguments may follow.
 */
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
    // False as long as the old version answers, which keeps `waitFor` trying.
    return version !== before && version
  })

it('offers a new main version, downloads it as long as it is wanted, and installs it', async () => {
  const before = await installed()
  // Slow enough to watch the progress grow and to cancel in time.
  await offer('major', { takes: 3000 })
  await acceptUpdate()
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
    { fault: 'cut', reason: 'terminated' },
    { fault: 'signature', reason: 'signature does not verify' },
  ]
  for (const { fault, reason } of faults) {
    await offer('minor', { fault })
    await tell(`'app-partupdates'`)
    await expect.poll(() => said(reason), patient).toBe(1)
    // Nothing half unpacked may be left beside the program.
    expect(await readdir(resources())).toEqual(['app', 'app.zip'])
    expect(await installed()).toBe('6.2.2')
  }

  // A lesson goes on in the program that it began with.
  await tell(`'store-dispatch', { type: 'setLesson', payload: { lessonid: 1 } }`)
  await offer('minor')
  await acceptUpdate()
  await expect.poll(() => said('the new program is unpacked'), patient).toBe(1)
  // Nothing is expected to happen, so there is nothing to wait for but time.
  await new Promise(resolve => setTimeout(resolve, 2000))
  expect(await installed()).toBe('6.2.2')
  // Without a payload the lesson is over, and the waiting update may go ahead.
  await tell(`'store-dispatch', { type: 'setLesson' }`)
  expect(await versionAfter('6.2.2')).toBe('6.3.0')
})
