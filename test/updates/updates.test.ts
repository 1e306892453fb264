/*
 * Updates an installed client that runs from a temporary folder, and checks that it also works
 * there without a checkout. `install` starts the client and returns helpers bound to that one
 * installation: they offer a version, accept it, read the manifest on disk and ask the relaunched
 * client for its version. A typical test offers, accepts and then waits in `versionAfter`, while
 * the log tells which way the update took or why it failed.
 */
import { mkdir, readdir, readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { beforeEach } from 'vitest'
import { freePort, usesElectron } from '../../scripts/launch'
import { installInto } from '../../scripts/pack'
import { pressBar } from '../support/actions-bar'
import { openAssistant } from '../support/assistant'
import { expect, it } from '../support/fixtures'
import { streamsIn } from '../support/media'
import { mainPage } from '../support/relaunched'
import { beginRecordedLesson, bookFreeMeeting, playbackOf, recordingOf } from '../support/recorded-lesson'
import type { Rig, SignInOptions } from '../support/rig'
import { showPdf } from '../support/slides'
import { clickToClose, waitFor } from '../support/waiting'

beforeEach(({ skip }) =>
  skip(usesElectron, 'needs an installed client, and Electron takes only a packed one for that'),
)

/** Installs the client into a temporary folder, where no checkout is near, and starts it from there. */
async function install(rig: Rig, start = (options: SignInOptions) => rig.client(options)) {
  // `start` receives the program and the port and must pass both on; a test can use it to sign in
  // or to add an environment.
  const folder = await rig.folder()
  const resources = join(folder, 'resources')
  const devtools = await freePort()
  const program = { file: installInto(folder), page: '/teacher/index.html' }
  const client = await start({ program, devtools })

  async function installed(): Promise<string> {
    // Read from disk each time, so it tells what is installed, whatever the running process
    // reports.
    const manifest = await readFile(join(resources, 'app/package.json'), 'utf8')
    return (JSON.parse(manifest) as { version: string }).version
  }

  async function acceptUpdate(): Promise<void> {
    await client.send('start-check-update')
    await client.button('立即更新').click()
  }

  /** The version that the client reports once it has relaunched. */
  const versionAfter = (before: string) =>
    waitFor(async () => {
      // `client` belongs to the process that was started first, so the page is fetched anew
      // through the port on each attempt.
      const page = await mainPage(devtools)
      const version = await page.evaluate(`bridge.invoke('index-fetch-version')`)
      await page.context().browser()?.close()
      // Yields false until the version differs from the one before, and then the new version
      // itself.
      return version !== before && version
    }, 'a new version')

  const offer = (version: string, more = {}) =>
    rig.school.control('offer-update', { version, takes: 400, ...more })
  // Counts over the whole run of the client, so a text logged in an earlier round still counts.
  const timesLogged = (text: string) => client.output.filter(line => line.includes(text)).length
  return { client, resources, installed, offer, acceptUpdate, versionAfter, timesLogged }
}

it('has with it what it loads: typesets a formula, records a PDF lesson and updates itself', async ({
  rig,
  school,
}) => {
  // This width comes back at the end as that of the recorded video, 1366.
  await rig.screen('1366x768')
  const title = await bookFreeMeeting(school)
  const { client, offer, acceptUpdate, versionAfter, timesLogged } = await install(rig, options =>
    rig.signedIn(options),
  )
  const { page, button } = client

  await school.control('ai/reply', { text: '$$T=2\\pi\\sqrt{\\frac{l}{g}}$$', length: 50 })
  const assistant = await openAssistant(rig, client)
  await assistant.getByPlaceholder('Enter发送').fill('单摆的周期')
  await assistant.keyboard.press('Enter')
  // Appears only once the fraction is really typeset, not when the formula's source is shown as
  // text.
  await assistant.locator('.katex .mfrac').waitFor()
  // As a picture, which another typesetter makes.
  await button('插入', assistant).click()
  await expect.poll(() => timesLogged('addinmsg: inserttextbox')).toBe(1)
  await clickToClose(button('关闭', assistant))

  const lesson = await beginRecordedLesson(client, title)
  // Adds the lesson's ids to `client` itself, which `showPdf` then takes as a client in a lesson.
  await showPdf(Object.assign(client, { lessonId: lesson.id, inviteCode: lesson.inviteCode }))
  // More than a second must have reached the service before the lesson ends, or there might be
  // nothing to play back.
  await expect.poll(async () => (await playbackOf(school, lesson.id)).pushes[0]?.seconds).toBeGreaterThan(1)
  await pressBar(client, '结束授课')
  await button('结束授课', page.locator('dialog')).click()
  await expect.poll(client.route).toContain('#/index')
  expect(await streamsIn(await recordingOf(client, lesson.id))).toEqual(['aac', 'h264,1366'])

  await offer('minor')
  await acceptUpdate()
  expect(await versionAfter('6.2.2')).toBe('6.3.0')
})

it('offers a new main version, downloads it as long as it is wanted, and installs it', async ({ rig }) => {
  const { client, installed, offer, acceptUpdate, versionAfter, timesLogged } = await install(rig)
  const before = await installed()
  // Published while the client runs, and asked for in a window that closes before it is there.
  await offer('major', { takes: 60_000 })
  await client.send('index-open-setting', { router: 'aboutus' })
  const about = await client.window('#/aboutus')
  await about.getByRole('button', { name: '立即升级' }).click()
  await about.getByRole('button', { name: '立即更新' }).click()
  await about.getByText('正在下载更新').waitFor()
  await client.send('index-close-setting')
  // Read from the main window: the download was started in the other one and has to outlive it.
  const percent = async () => Number.parseFloat(await client.page.locator('.progress span').innerText())
  await expect.poll(percent).toBeGreaterThan(1)
  const early = await percent()
  // A second, higher value proves that the download is still running and not just displayed.
  await expect.poll(percent).toBeGreaterThan(early)
  await client.send('app-install') // too early: nothing is there yet
  await client.button('取消').click()
  await expect.poll(() => timesLogged('downloadUpdate: cancelled')).toBe(1)
  expect(await installed()).toBe(before)

  await offer('major')
  await acceptUpdate()
  // The cancelled attempt must not stand in the way of a new one.
  expect(await versionAfter(before)).toBe('7.0.0')
})

it('replaces the program’s folder for a smaller step, and leaves it alone when that fails', async ({
  rig,
}) => {
  const { client, resources, installed, offer, acceptUpdate, versionAfter, timesLogged } = await install(rig)
  const faults = [
    { fault: 'cut', reason: 'terminated' },
    { fault: 'signature', reason: 'signature does not verify' },
    { fault: 'old', reason: 'holds version 6.2.2, which is not newer' },
  ]
  for (const { fault, reason } of faults) {
    await offer('minor', { fault })
    await client.send('app-partupdates')
    // Every fault has a reason of its own, so the count is 1 in each round although the log goes
    // on.
    await expect.poll(() => timesLogged(reason)).toBe(1)
    // Polled, because the clearing up may end only after the reason is logged.
    await expect.poll(() => readdir(resources)).toEqual(['app'])
    expect(await installed()).toBe('6.2.2')
    await client.button('重试').waitFor()
  }

  await offer('minor')
  await acceptUpdate()
  expect(await versionAfter('6.2.2')).toBe('6.3.0')
})

it('waits for the lesson’s end before installing, and not at all if the teacher cancels', async ({ rig }) => {
  const { client, installed, offer, acceptUpdate, versionAfter, timesLogged } = await install(rig)
  // Called without a payload, it ends the lesson.
  const setLesson = (payload?: object) => client.dispatch('setLesson', payload)
  // Gives an unwanted installation time to show itself, as there is no event to wait for.
  const pause = () => new Promise(resolve => setTimeout(resolve, 3500))
  for (const version of ['minor', 'major']) {
    await setLesson({ lessonid: 1 })
    await offer(version)
    await acceptUpdate()
    await client.page.getByText('授课结束后自动安装').waitFor()
    await client.button('取消').click()
    await setLesson()
    await pause()
    expect(await installed()).toBe('6.2.2')
    // Still 1 after both rounds, so the client has not relaunched in between.
    expect(timesLogged('main-renderer-ready')).toBe(1)
  }

  await setLesson({ lessonid: 1 })
  // No new offer is needed: the major version from the loop's last round still stands, hence 7.0.0
  // below.
  await acceptUpdate()
  await client.page.getByText('授课结束后自动安装').waitFor()
  await pause()
  expect(await installed()).toBe('6.2.2')
  await setLesson()
  expect(await versionAfter('6.2.2')).toBe('7.0.0')
})

// Three obstacles to replacing the folder: a directory that occupies the path of `app.zip`, an
// unpacked `app.new` that vanishes before it is used, and another platform. Without `force`, `rm`
// fails if `app.new` is missing, so the second case also proves that it had been unpacked.
it.for([
  { where: 'its folder is not writable', spoil: (app: string) => mkdir(`${app}.zip`) },
  { where: 'its folder is locked', lock: (app: string) => rm(`${app}.new`, { recursive: true }) },
  { where: 'a changed folder breaks its signature', env: { LUMORA_PLATFORM: 'darwin' } },
])('uses the installer for a smaller step too where $where', async ({ spoil, lock, env }, { rig }) => {
  const { client, resources, offer, acceptUpdate, versionAfter, timesLogged } = await install(rig, options =>
    rig.client({ ...options, env }),
  )
  const app = join(resources, 'app')
  // Has to be in place before the download begins.
  await spoil?.(app)
  await offer('minor')
  await acceptUpdate()
  if (lock) {
    // Only at this message is the new folder complete; removing it sooner would hit a different
    // step.
    await client.page.getByText('更新完成，正在重启').waitFor()
    await lock(app)
  }
  expect(await versionAfter('6.2.2')).toBe('6.3.0')
  // The version alone would be the same either way; this line in the log shows that the installer
  // was downloaded.
  expect(timesLogged('downloadUpdate: complete')).toBe(1)
})
