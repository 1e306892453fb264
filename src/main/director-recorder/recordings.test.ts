/*
 * Drives `Recordings` with a real clip, the ffmpeg on this machine and a fresh temporary folder
 * for each test. `record` begins a recording and feeds it the clip in small pieces; the test then
 * ends it, retries it or resumes it, and compares the reported states with the files on the disk.
 * The mocked modules keep their real behaviour until a test replaces a call, which is how a full
 * disk, another drive or a stalled push is played.
 */
import type { RecordDisk, Transcoding } from '@/shared/records/director'
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { rename, rm, statfs } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { startWebmPush } from '../recording/webm-push'
import { recordingName } from './recording-file'
import { Recordings } from './recordings'

vi.mock('@/shell', () => ({ app: { isPackaged: false } }))
vi.mock('../recording/webm-push', { spy: true })
vi.mock('node:fs/promises', { spy: true })

/**
 * Months count from 0, so this is December and the names end in 202612211830. Local time, as
 * `recordingName` uses it too.
 */
const startTime = new Date(2026, 11, 21, 18, 30).getTime()
/**
 * One second of H.264 and Opus. The video must already be H.264, because the transcoding copies
 * that stream into the MP4 as it is.
 */
const clip = execFileSync(
  'ffmpeg',
  '-v error -f lavfi -i color=red:64x36:d=1 -f lavfi -i sine=d=1 -threads 1 -c:v libx264 -c:a libopus -f matroska -'.split(
    ' ',
  ),
)
let root: string
let reports: Transcoding[]
let listed: Transcoding[]
let recordings: Recordings

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // `getFilePath` returns forward slashes, so the expected paths need them on Windows too.
  root = mkdtempSync(join(tmpdir(), 'lumora-')).replaceAll('\\', '/')
  reports = []
  recordings = new Recordings(({ transcoding, transcodings }) => {
    // `reports` keeps each change of a single recording in order, while `listed` holds just the
    // latest whole list.
    if (transcoding) reports.push(transcoding)
    if (transcodings) listed = transcodings
  })
})
afterEach(() => {
  vi.useRealTimers()
  rmSync(root, { recursive: true })
})

function record(
  folder: string,
  {
    media = clip,
    rtmpUrl = '',
    onPushStalled = (_isStalled: boolean) => {},
    onDisk = (_disk: RecordDisk) => {},
  } = {},
) {
  const options = { folder, title: 'a', startTime, rtmpUrl, onPushStalled, onDisk }
  const recording = recordings.begin({ ...options, onPushFailed() {} })
  // Empty media makes no call to `write` at all.
  for (let at = 0; at < media.length; at += 500) recording.write(media.subarray(at, at + 500))
  return recording
}

it.for([
  ['Lesson 1: Intro!', 'Lesson1Intro'],
  ['../?!', '导播录制'],
  ['光学 (上)_2', '光学(上)_2'],
])('names a recording of "%s"', ([title, name]) => {
  expect(recordingName(title!, startTime)).toBe(`${name}_202612211830`)
})

it('writes pieces as they come, and never takes the name of another recording or its MP4', async () => {
  const folder = `${root}/a.webm; b`
  mkdirSync(folder)
  writeFileSync(`${folder}/a_202612211830.mp4`, 'older')
  // The older MP4 takes the plain name, so the first recording becomes (2). The second becomes (3)
  // even if the first has no file yet, because its path is in the list.
  const both = [record(folder), record(folder)]
  await expect.poll(() => readFileSync(`${folder}/a_202612211830(3).webm`).equals(clip)).toBe(true)

  for (const recording of both) await recording.end()
  expect(reports.slice(0, 2)).toEqual(
    [1, 2].map(status => ({ status, path: `${folder}/a_202612211830(2).mp4` })),
  )
  // The older MP4, and a WebM and an MP4 for each of the two recordings.
  expect(readdirSync(folder)).toHaveLength(5)
  expect(readFileSync(`${folder}/a_202612211830.mp4`, 'utf8')).toBe('older')
})

it('keeps what it cannot write, and saves all of it on a retry', async () => {
  const folder = `${root}/blocked`
  // A file stands where the folder should be, so the recording can't be opened and its pieces stay
  // in memory.
  writeFileSync(folder, '')
  await record(folder).end()
  const originFilePath = `${folder}/a_202612211830.webm`
  const failed = { status: 3, path: `${folder}/a_202612211830.mp4`, originFilePath, isUnsaved: true }
  expect(listed).toEqual([failed])

  // The next recording leaves it in the list.
  rmSync(folder)
  recordings.forgetDone()
  await record(folder).end()
  expect(listed).toEqual([failed, { status: 2, path: `${folder}/a_202612211830(2).mp4` }])
  expect(recordings.hasUnsaved).toBe(true)

  // The folder is the same, so nothing is moved: the waiting pieces go to the original path, and
  // the entry keeps its place in the list.
  await recordings.retry(originFilePath, folder)
  expect(listed.map(({ status }) => status)).toEqual([2, 2])
  expect(recordings.hasUnsaved).toBe(false)
  recordings.forgetDone()
  expect(listed).toEqual([])
  expect(readFileSync(originFilePath).equals(clip)).toBe(true)
})

it.for(['this run', 'the last run'])(
  'saves a recording of %s to the folder that is chosen by the retry, which counts once',
  async run => {
    const folder = `${root}/full`
    const chosen = `${root}/other`
    // A folder at the path of the unfinished MP4 makes ffmpeg fail, while the WebM itself is saved
    // whole.
    mkdirSync(`${folder}/a_202612211830.mp4.part`, { recursive: true })
    mkdirSync(chosen)
    await record(folder).end()
    if (run === 'the last run') await recordings.resume(listed)
    expect(listed).toMatchObject([{ status: 3 }])

    // From another drive, whose files can't be deleted.
    vi.mocked(rename).mockRejectedValueOnce(new Error('EXDEV'))
    vi.mocked(rm).mockRejectedValueOnce(new Error('EROFS'))
    const first = recordings.retry(`${folder}/a_202612211830.webm`, chosen)
    // The first retry sets the state to transcoding before it first waits, so a second one no
    // longer finds a failed recording.
    await expect(recordings.retry(`${folder}/a_202612211830.webm`, chosen)).rejects.toThrow()
    await first
    expect(listed).toEqual([{ status: 2, path: `${chosen}/a_202612211830.mp4` }])
    expect(readFileSync(`${chosen}/a_202612211830.webm`).equals(clip)).toBe(true)
  },
)

it('reports a recording that got no piece as failed', async () => {
  await record(root, { media: Buffer.alloc(0) }).end()
  expect(reports.at(-1)?.status).toBe(3)
  // The file is opened for the first piece, so without one there is no WebM for ffmpeg to read.
  expect(readdirSync(root)).toEqual([])
})

it('warns of a disk that is nearly full, and gives that reason when saving fails', async () => {
  // One free byte is less than the reserve and less than the copy needs. Writing still works,
  // since only the reported number changes.
  vi.mocked(statfs).mockResolvedValue({ bavail: 1, bsize: 1 } as never)
  const onDisk = vi.fn()
  const recording = record(root, { onDisk })
  await expect.poll(() => onDisk.mock.calls).toEqual([['low']])

  // The MP4 copy has no room.
  mkdirSync(`${root}/a_202612211830.mp4.part`)
  await recording.end()
  expect(reports.at(-1)).toMatchObject({ status: 3, isDiskFull: true })
})

it('refuses a file that it did not write, and a push address that is not RTMP', async () => {
  writeFileSync(`${root}/other.webm`, clip)
  await expect(recordings.retry(`${root}/other.webm`, root)).rejects.toThrow()
  // The push is started before the recording is listed or its file opened, so the refusal leaves
  // nothing behind.
  expect(() => record(root, { rtmpUrl: `${root}/out.flv` })).toThrow()
  expect(readdirSync(root)).toEqual(['other.webm'])
})

it('reports a push whose network takes nothing for ten seconds, and that it goes on', async () => {
  // Just the clock is faked: real timers go on, so that polling and ffmpeg can work.
  vi.useFakeTimers({ toFake: ['Date'] })
  const push = { write() {}, kill() {}, stop: vi.fn(), ended: new Promise<never>(() => {}), backlog: () => 0 }
  vi.mocked(startWebmPush).mockReturnValueOnce(push)
  const onPushStalled = vi.fn()
  const recording = record(root, { rtmpUrl: 'rtmp://live', onPushStalled })
  const writeAfter = (seconds: number) => {
    vi.advanceTimersByTime(seconds * 1000)
    recording.write(clip)
  }
  writeAfter(60) // a pause
  push.backlog = () => 1
  // The 60 seconds before don't count, because nothing was unread then. The wait is 9 seconds
  // here, 11 after the next write, which exceeds the limit of 10, and 13 after the one that must
  // not report again.
  writeAfter(9)
  expect(onPushStalled).not.toHaveBeenCalled()
  writeAfter(2)
  writeAfter(2)
  push.backlog = () => 0
  writeAfter(1)
  expect(onPushStalled.mock.calls).toEqual([[true], [false]])
  await recording.end()
})

it('finishes after a restart what the exit has interrupted, a running recording too', async () => {
  const path = `${root}/a.mp4`
  // There is no WebM yet, so this is skipped without a report. The third call is skipped as well,
  // because the MP4 exists by then.
  await recordings.resume([{ status: 1, path }])
  writeFileSync(`${root}/a.webm`, clip)
  await recordings.resume([{ status: 1, path }])
  await recordings.resume([{ status: 1, path }])
  expect(reports.map(({ status }) => status)).toEqual([1, 2])
  expect(readdirSync(root)).toEqual(['a.mp4', 'a.webm'])

  // Never ended, and cut off in the middle of the media, as an exit would leave it.
  record(root, { media: clip.subarray(0, clip.length * 0.8) })
  const running = listed.at(-1)!
  await expect.poll(() => readdirSync(root)).toHaveLength(3)
  // A new instance has an empty list, like a restarted client, and knows the recording only from
  // what was reported.
  await new Recordings(({ transcoding }) => transcoding && reports.push(transcoding)).resume([running])
  expect(reports.at(-1)).toEqual({ status: 2, path: running.path })
})
