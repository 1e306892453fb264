/*
 * Records and pushes slides of known colours and judges the result by the colours in the files and
 * in the frames that the service receives. Red is the first slide and blue the one after switchTo,
 * so a colour tells which part of the programme got through. The recording test makes three files
 * in turn, one with a failed transcoding, one that succeeds and one cut short by a kill. The live
 * test breaks the push in several ways and then counts the finished files.
 */
import { execFile } from 'node:child_process'
import { mkdir, readdir, rmdir } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import type { Page } from 'playwright-core'
import { expect, it } from '../support/fixtures'
import { receivedFrame } from '../support/live'
import { attendLesson } from '../support/lesson'
import { colourOf, streamsIn } from '../support/media'
import { waitFor } from '../support/waiting'
import { switchTo, withColouredSlides } from './coloured-slides'

const run = promisify(execFile)
/**
 * The exact match keeps a short name such as 结束 from also finding buttons whose longer names
 * contain it.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()

/**
 * A channel must lead by more than 100, which leaves room for the changes that compression makes:
 * 200, 30, 20 is red, and an even grey is 'other'. The defaults make an empty list 'other' too.
 */
const colourName = ([red = 0, , blue = 0]: Iterable<number>) =>
  red - blue > 100 ? 'red' : blue - red > 100 ? 'blue' : 'other'

/** The colour of the file's picture, once a second. Empty while it cannot be played. */
async function coloursIn(file: string): Promise<string[]> {
  // ffmpeg shrinks one frame per second to a single pixel of three bytes, so 12 bytes of output
  // mean four seconds. The output is taken as a buffer, because decoding it as text would change
  // the bytes.
  const output = '-threads 1 -vf fps=1,scale=1:1 -pix_fmt rgb24 -f rawvideo -'.split(' ')
  const { stdout } = await run('ffmpeg', ['-i', file, ...output], { encoding: 'buffer' }).catch(() => ({
    stdout: Buffer.alloc(0),
  }))
  return Array.from({ length: stdout.length / 3 }, (_none, n) =>
    colourName(stdout.subarray(3 * n, 3 * n + 3)),
  )
}

/**
 * Waits for a WebM file that is not among the known ones. Earlier recordings stay in the folder,
 * so a later call has to name them or it could return an old file.
 */
async function newRecordingIn(folder: string, ...known: string[]): Promise<string> {
  const files = async () => (await readdir(folder)).map(name => join(folder, name))
  return waitFor(async () => (await files()).find(file => file.endsWith('.webm') && !known.includes(file)))
}

it('records to MP4 through a pause and a failed transcoding, and loses nothing when it is killed', async ({
  rig,
}) => {
  const { client, station, lessonWindow, location } = await withColouredSlides(rig, 'record')

  await press(station, '开始录制')
  const webm = await newRecordingIn(location)
  // A still slide gives frames too.
  await expect.poll(async () => (await coloursIn(webm)).slice(-2)).toEqual(['red', 'red'])
  // The slide changes during the pause, so blue in the file shows that recording went on after it.
  await press(station, '暂停')
  await switchTo(station, 1)
  await press(station, '继续')
  await expect.poll(() => coloursIn(webm)).toContain('blue')

  const mp4 = webm.replace(/webm$/, 'mp4')
  // A folder under the MP4's name stands where the output file has to go, which makes the
  // transcoding fail. It is removed before the retry.
  await mkdir(mp4)
  await press(station, '结束')
  await press(station, '确定')
  await lessonWindow.getByText('视频转码失败').waitFor()
  await rmdir(mp4)

  // Another recording leaves it to be retried.
  await press(station, '开始录制')
  await lessonWindow.getByText('视频转码失败').waitFor({ state: 'detached' })
  const second = await newRecordingIn(location, webm)
  await expect.poll(() => coloursIn(second)).toContain('blue')
  await press(station, '结束')
  await press(station, '确定')
  await lessonWindow.getByText('视频转码成功').waitFor()
  await press(lessonWindow, '点击重试')
  // The second recording's success message is still on the screen, so waiting for the text would
  // pass at once. The count has to rise to two.
  await expect.poll(() => lessonWindow.getByText('视频转码成功').count()).toBe(2)
  expect(await streamsIn(mp4)).toEqual(['aac', expect.stringMatching('h264')])
  // Both colours show that the retry kept what was recorded before and after the pause.
  expect(await coloursIn(mp4)).toEqual(expect.arrayContaining(['red', 'blue']))

  await press(station, '开始录制')
  // A new recording clears the earlier messages.
  await expect.poll(() => lessonWindow.getByText('视频转码成功').count()).toBe(0)
  const third = await newRecordingIn(location, webm, second)
  await expect.poll(() => coloursIn(third)).toContain('blue')
  // The unfinished WebM file must be playable right after the kill, and the next start of the
  // client has to turn it into an MP4 without being asked.
  await client.kill()
  expect(await coloursIn(third)).toContain('blue')
  await client.start()
  await expect.poll(() => coloursIn(third.replace(/webm$/, 'mp4'))).toContain('blue')
})

it('pushes live to the class, comes back after a broken push, and finishes its files when the windows close', async ({
  rig,
  school,
}) => {
  const { client, station, lessonWindow, lessonId, location } = await withColouredSlides(rig, 'live')
  // Without a received frame the colour is 'other', so 'other' below means that the push has
  // ended.
  const pushedColour = async () => colourName((await receivedFrame(rig.service))?.color(0.5, 0.5) ?? [])

  await press(station, '开始推流')
  await expect.poll(pushedColour).toBe('red')
  await school.control('cut-pushes')
  // The slide changes after the cut, so blue can't be a frame left from the broken push.
  await switchTo(station, 1)
  await expect.poll(pushedColour).toBe('blue')

  // A long sleep ends it.
  client.launched.process.kill('SIGUSR2')
  await station.getByText('电脑休眠后推流已停止').waitFor()
  await expect.poll(pushedColour).toBe('other')
  await press(station, '确定')
  await press(station, '开始推流')
  await expect.poll(pushedColour).toBe('blue')

  // No guest, so the speakers' meeting is not for this student, even if the service says that it runs.
  await rig.screen('1280x720')
  const student = await rig.signedIn({ as: '王梓涵' })
  await attendLesson(student, (await school.lesson(lessonId)).inviteCode)
  await school.push(lessonId, { op: 'startinteractive', lessonid: lessonId })
  await student.button('点击观看').click()
  await expect.poll(() => colourOf(student.page.locator('.live-video video'))).toBe('blue')

  await lessonWindow.close()
  await station.getByText('媒体流异常中断').waitFor()
  await expect.poll(pushedColour).toBe('other')
  await client.send('close-director')
  await expect.poll(async () => (await client.state())['lesson']).toBeNull()
  const mp4s = async () => (await readdir(location)).filter(name => name.endsWith('.mp4'))
  // A file counts as playable when ffmpeg gets at least one frame out of it; a missing or
  // unfinished one gives an empty list.
  const plays = async (name: string) => (await coloursIn(join(location, name))).length > 0
  await expect.poll(async () => Promise.all((await mp4s()).map(plays))).toEqual([true, true, true])
  // The start button was pressed twice, so the return after the cut push made no request of its
  // own.
  expect(await client.requests('/api/v3/lesson/live/create-rtmp')).toHaveLength(2)
  expect(client.output.join('')).not.toContain('rtmp://')
})
