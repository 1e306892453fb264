import { execFile } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { existsSync } from 'node:fs'
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import type { Route } from 'playwright-core'
import { hosts } from '../../service/core/address'
import { deck as addinDeck } from '../../stand-ins/addin/deck/deck'
import { pressBar, useTile } from '../support/actions-bar'
import type { ClientUnderTest } from '../support/client'
import { expect, it } from '../support/fixtures'
import { streamsIn } from '../support/media'
import {
  agreeToRecording,
  beginRecordedLesson,
  bookFreeMeeting,
  playbackOf,
  recordingOf,
} from '../support/recorded-lesson'
import { isRequest } from '../support/school'

const run = promisify(execFile)

it('records a booked meeting lesson, through a killed ffmpeg, a restart and a change of computers', async ({
  rig,
  school,
}) => {
  await rig.screen('1280x720')
  const title = await bookFreeMeeting(school)
  const client = await rig.signedIn()
  // The pattern holds the address of this rig's service, so an ffmpeg that pushes elsewhere is not
  // counted. pgrep exits with an error when nothing matches, which rejects the promise; the second
  // handler turns that into an empty list.
  const ffmpegs = () =>
    run('pgrep', ['-f', `^ffmpeg .*${rig.service.address.replace('http', 'rtmp')}/`]).then(
      ({ stdout }) => stdout.trim().split('\n').map(Number),
      () => [],
    )

  await school.fail('/api/v3/lesson/meeting/tencent/meeting-info', { status: 503 })
  await school.fail('/api/v3/lesson/meeting/create-oss-live-channel', { status: 503 })
  // Not awaited yet, so that the button below can be pressed while the start is still under way.
  // Awaiting it here would wait for a lesson that the two failures hold up.
  const beginning = beginRecordedLesson(client, title)
  await client.button('继续录制').click()
  const { id: lessonId, classroom } = await beginning
  const pushes = async () => (await playbackOf(school, lessonId)).pushes
  /** Each ffmpeg has its own time to deliver, as one that stalls is replaced. */
  async function hasArrived(push: number): Promise<void> {
    // A push that is not in the list yet counts as 0 seconds, so asking for a future index is
    // allowed.
    const arrives = async () => ((await pushes())[push]?.seconds ?? 0) > 1
    while (!(await arrives())) {
      const current = await ffmpegs()
      // The poll also ends when the set of process ids changes, and the loop then gives the new
      // ffmpeg a full polling time of its own. The arrays are compared as text: [412] against
      // [498] is "412" against "498".
      await expect.poll(async () => (await arrives()) || `${await ffmpegs()}` !== `${current}`).toBe(true)
    }
  }
  await hasArrived(0)

  // With no ffmpeg the id is 0, and signalling process 0 would hit the test's own process group.
  // Reading the command line first prevents that, since /proc has no entry 0 and the read fails.
  const [ffmpeg = 0] = await ffmpegs()
  // Every user of the computer can read it.
  expect(await readFile(`/proc/${ffmpeg}/cmdline`, 'utf8')).not.toContain('Signature=')
  // On this signal ffmpeg ends in good order, which is still a failure.
  process.kill(ffmpeg, 'SIGTERM')
  // Index 1 is the second push, so a new ffmpeg has taken over from the one that was ended.
  await hasArrived(1)

  const enterAgain = ({ page }: ClientUnderTest) =>
    page.getByRole('listitem').filter({ hasText: classroom }).first().click()
  await client.restart()
  await enterAgain(client)
  await hasArrived(2)

  // The lesson goes on if the service refuses to end it.
  await school.fail('/api/v3/lesson/end', { status: 500 })
  await pressBar(client, '结束授课')
  await client.button('结束授课', client.page.locator('dialog')).click()
  await expect.poll(client.route).toContain('#/index')
  await enterAgain(client)
  await hasArrived(3)

  // With PowerPoint linked, a closed window is only hidden.
  const addin = await rig.addin(client)
  // The window may be closed only after the link is allowed, because the case depends on
  // PowerPoint being linked at that moment.
  await addin.until(({ assistant }) => assistant.isAllowed)
  await client.send('win-close', {})
  await expect.poll(ffmpegs).toEqual([])
  await client.send('show-main-win')
  await hasArrived(4)

  // A long sleep ends it. The lesson's new connection does not start it again.
  client.launched.process.kill('SIGUSR2')
  await client.page.getByText('录制已停止').waitFor()
  await expect.poll(ffmpegs).toEqual([])
  // That nothing starts can't be polled for, so a wrong start gets five seconds to show. Indexes 0
  // to 4 make the five pushes.
  await client.page.waitForTimeout(5000)
  expect(await pushes()).toHaveLength(5)
  // Neither does a restart.
  await client.restart()
  await enterAgain(client)
  await client.button('继续录制').click()
  await hasArrived(5)
  // Six pushes have arrived by now against two requests for a channel, so neither a restart nor a
  // replaced ffmpeg asks for another one.
  expect(await client.requests('/api/v3/lesson/meeting/create-oss-live-channel')).toHaveLength(2)
  const stored = await client.page.evaluate<string>('JSON.stringify(localStorage)')
  expect(stored + client.output.join('')).not.toContain('Signature=')

  const other = await rig.signedIn()
  // Entering on a second computer sends the first one back to its index page and ends its ffmpeg.
  // The second does not record until it has agreed, further down.
  await enterAgain(other)
  await expect.poll(client.route).toContain('#/index')
  await expect.poll(ffmpegs).toEqual([])
  // The width is that of the screen set at the start. The pieces from before and after the
  // interruptions must give one playable file with sound and picture.
  expect(await streamsIn(await recordingOf(client, lessonId, 5))).toEqual(['aac', 'h264,1280'])

  await agreeToRecording(other)
  await hasArrived(6)
  // Here the service reports the end of the meeting, and the client has to stop recording without
  // a click.
  await school.push(lessonId, { op: 'endtencentinteractive' })
  await other.page.getByText('屏幕录制中').waitFor({ state: 'detached' })
  await expect.poll(ffmpegs).toEqual([])
  expect(await streamsIn(await recordingOf(other, lessonId, 6))).toEqual(['aac', 'h264,1280'])
})

it('ends with the meeting at once, also while the lesson’s connection is down', async ({ rig, school }) => {
  await rig.screen('1280x720')
  const client = await rig.inLesson()
  const { page, button, lessonId } = client
  const meeting = page.frameLocator('#txcontroller')
  await useTile(client, '课堂互动', '腾讯会议')
  await page.getByText('陈志远（学校）').hover()
  await page.getByRole('option', { name: '陈志远（个人）' }).click()
  await button('确定').click()
  await meeting.getByRole('radio').first().check()
  await meeting.getByRole('button', { name: '开启会议' }).click()
  await meeting.getByRole('button', { name: '返回课堂' }).click()
  await page.getByText('屏幕录制中').waitFor()

  // Dropping new connections comes before the cut. The other way round, the client could reconnect
  // in between and the meeting would end over a working connection.
  await school.fail('/wsapp/', { drop: true, times: 1000 })
  await school.control('cut', { lessonId })
  await pressBar(client, '课堂互动')
  await button('结束腾讯会议').click()
  await button('确认').click()
  // No message can come over the dropped connection, so the notice has to go through the client's
  // own doing.
  await page.getByText('屏幕录制中').waitFor({ state: 'detached' })
  await recordingOf(client, lessonId)
})

it('uploads the original file through failed parts, and again only when it has changed', async ({
  inLesson,
  rig,
  school,
}) => {
  const { page, lessonId } = inLesson
  const addin = await rig.addin(inLesson)
  const folder = await rig.folder()
  const preslocalpath = join(folder, 'copy.pptx')
  const originFiles = async () => (await playbackOf(school, lessonId)).originFiles
  const parts = async () => (await school.log()).filter(isRequest).filter(({ host }) => host === hosts.oss)
  // The upload waits for ten minutes or more. The page's other timers keep their pace.
  await page.evaluate(`{
    const wait = setTimeout
    window.setTimeout = (step, delay, ...rest) => wait(step, delay >= 600000 && delay < 1500000 ? 0 : delay, ...rest)
  }`)
  // Waits for an exact count, so an upload that is recorded twice fails here. The bytes are then
  // read back from the storage, not taken from what the client reports.
  async function newestStored(count: number) {
    await expect.poll(originFiles).toHaveLength(count)
    const { key } = (await originFiles()).at(-1)!
    const stored = await fetch(`${rig.service.address}/_host/${hosts.files}/${key}`)
    return { key, bytes: Buffer.from(await stored.arrayBuffer()) }
  }

  await addin.startShow()
  expect((await newestStored(1)).bytes.toString()).toBe(JSON.stringify(addinDeck))

  const { presentationId, slideIds } = await addin.state()
  // The file is written before the show is announced, so the client finds the new content when it
  // looks. It has to be written anew each time, because a finished upload removes the copy.
  async function show(content: Buffer, path = preslocalpath): Promise<void> {
    await writeFile(path, content)
    const slide = { slideindex: 1, slideid: slideIds[0], step: -1, total: slideIds.length }
    // Slashes, the backslash and the space must not reach the storage key, while the dots stay:
    // this title becomes "..Week3Optics" in the pattern of expectStored.
    const title = '../Week 3\\Optics'
    await addin.send({
      op: 'showpresentation',
      lessonid: lessonId,
      presentation: presentationId,
      title,
      preslocalpath: path,
      ...slide,
    })
  }
  async function expectStored(count: number, content: Buffer): Promise<void> {
    const { key, bytes } = await newestStored(count)
    expect(key).toMatch(new RegExp(`^ppt/\\d+/\\.\\.Week3Optics_${presentationId}\\.pptx$`))
    expect(bytes.equals(content)).toBe(true)
    await expect.poll(() => existsSync(preslocalpath)).toBe(false)
  }

  // Counts down 2, 1, 0, -1: the first two requests for part 2 are aborted and the third goes
  // through. A value below zero therefore proves that the part was tried until it succeeded.
  let failures = 2
  await page.route(/partNumber=2/, route => (failures-- > 0 ? route.abort() : route.continue()))
  const deck = randomBytes(600_000)
  await show(deck)
  await expectStored(2, deck)
  expect(failures).toBeLessThan(0)

  // The same bytes are shown again: the lesson gets its third entry, yet the storage sees no
  // further request.
  const sent = (await parts()).length
  await show(deck)
  await expectStored(3, deck)
  expect(await parts()).toHaveLength(sent)

  const edited = randomBytes(50_000)
  await show(edited)
  await expectStored(4, edited)

  // An upload that can't finish is aborted at the storage, and the file stays.
  failures = Infinity
  const aborts = async () =>
    (await parts()).filter(({ method, status }) => method === 'DELETE' && status === 204)
  // The last stored content was the edited one, so this deck counts as changed and is sent again.
  // Part 2 can't succeed now, since Infinity minus one is still Infinity.
  await show(deck)
  await expect.poll(aborts).toHaveLength(1)
  expect((await readFile(preslocalpath)).equals(deck)).toBe(true)

  // The teacher's own file, opened from the temporary folder and closed again, is still uploading at the end.
  const own = join(folder, 'attachment.pptx')
  const openFiles = async () => JSON.stringify((await inLesson.state())['allPresentation'])
  await addin.send({ op: 'presentationopened', path: own, name: 'attachment' })
  await expect.poll(openFiles).toContain('attachment')
  let held: Route | undefined
  // The request is neither answered nor aborted, which keeps the upload open until the lesson
  // finishes.
  await page.route(/partNumber=1/, route => void (held = route))
  failures = 0
  await show(deck, own)
  // The presentation may be closed only after part 1 has been asked for; otherwise there might be
  // no upload under way to test.
  await expect.poll(() => held).toBeDefined()
  await addin.send({ op: 'presentationclosed', path: own })
  await expect.poll(openFiles).not.toContain('attachment')

  await school.push(lessonId, { op: 'lessonfinished' })
  await expect.poll(aborts).toHaveLength(2)
  await expect.poll(() => existsSync(preslocalpath)).toBe(false)
  // Waiting for this output first gives the next check its meaning: the client has already decided
  // about the file when its existence is read.
  await expect.poll(() => inLesson.output.join('')).toContain('not a copy')
  expect(existsSync(own)).toBe(true)
})
