/*
 * Measures how the client handles PDFs: the start of a lesson, the upload, page turns and the way
 * of a key press to a phone. Three clients are used one after another, for 25 pages, for 300 pages
 * and for a large scan, because a client's first PDF is a figure of its own. The two lessons share
 * their steps, so that their start times and memory can be compared. Their order inside a lesson
 * matters, since memory is read after the upload and first starts come before later ones.
 */
import { on } from 'node:events'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { useTile } from '../../test/support/actions-bar'
import type { ClientUnderTest } from '../../test/support/client'
import { chooseFile } from '../../test/support/courseware'
import type { Rig } from '../../test/support/rig'
import { openPdf } from '../../test/support/slides'
import { inNewClient, type Client } from './lesson-client'
import {
  bareRoundTrip,
  frameTime,
  compare,
  countFrames,
  processMemory,
  ratio,
  timed,
  type Bench,
  type Figure,
} from './measure'
import type { LessonLine } from '../../service/caller'
import { writePdf, type PdfPage, type Scan } from '../pdf-writer'

/** Before the third page is drawn: the wait after opening, and two pauses between pages. */
const fixedWaits = 1500 + 2 * 300

export async function measure({ service }: Bench): Promise<Figure[]> {
  const short = await inNewClient(service, shortLesson)
  const long = await inNewClient(service, longLesson)
  const scan = await inNewClient(service, openScan)
  return [
    {
      what: `A scan of ${scan.size} MB shows that it is being prepared, from its choice on: a client's first PDF, once`,
      measured: `${Math.round(scan.sign)} ms`,
    },
    { what: 'It shows its first page', measured: `${Math.round(scan.firstPage)} ms` },
    keyFigure("the teacher's phone", short.keyToTeacher),
    keyFigure("a student's phone, with delayed slide sending off", short.keyToStudent),
    {
      what: "The lesson can start with 300 pages, against 25, without the fixed waits: a client's first PDF, once",
      measured: ratio({ ours: long.start, baseline: short.start }),
      wanted: 'at most 1.5 times',
    },
    {
      what: 'The same for later PDFs',
      measured: ratio(short.laterStarts),
      wanted: 'at most 1.5 times',
    },
    {
      what: "The client's memory after uploading 300 pages, against 25",
      measured: short.memory ? ratio({ ours: long.memory, baseline: short.memory }, 'MB') : 'not measured',
      wanted: 'at most 2 times',
    },
    {
      what: 'Frames while turning pages during the upload, against afterwards',
      measured: ratio({ ours: long.framesDuring, baseline: long.framesAfter }, 'a second'),
      wanted: 'at least 0.9 times',
    },
  ]
}

/**
 * With a bare round trip of 2 ms, the limit is 3 × 2 + 16.7 = 22.7 ms.
 */
const keyFigure = (target: string, { ours, baseline }: { ours: number; baseline: number }): Figure => ({
  what: `A key press reaches ${target}`,
  measured: `${ours.toFixed(1)} ms (bare round trip ${baseline.toFixed(1)} ms)`,
  wanted: `at most 3 round trips and a frame: ${(3 * baseline + frameTime).toFixed(1)} ms`,
})

/** From opening a PDF until the lesson can start. */
async function startTime(client: Client, pages: number): Promise<number> {
  // Polled on every frame: a locator backs off to half a second.
  const reaches = (status: string) =>
    client.page.waitForFunction(status => document.querySelector(`.teacher-index.${status}`) !== null, status)
  await openPdf(client, { pages })
  // Both states are awaited in turn, so that a lesson-qr left from an earlier PDF cannot end the
  // time at once. The fixed 2100 ms are taken off, as they would hide the difference: 2600 against
  // 2300 ms is really 500 against 200.
  return (await timed(() => reaches('lesson-waiting').then(() => reaches('lesson-qr')))) - fixedWaits
}

async function startShow({ page, lessonId }: Client, rig: Rig): Promise<void> {
  await rig.school.push(lessonId, { op: 'tryshowpresentation' })
  await page.locator('.teacher-index.lessoning').waitFor()
}

/**
 * The sum is 0 where the memory of processes cannot be read, which the report shows as not
 * measured.
 */
const clientMemory = async (page: Page) =>
  (await processMemory(page.context().browser()!)).reduce((sum, size) => sum + size, 0)

async function shortLesson(client: Client, rig: Rig) {
  const start = await startTime(client, 25)
  await startShow(client, rig)
  await allUploaded(client, 25)
  // Read before the later starts below, which open 300 pages in this same client and would spoil
  // the value for 25.
  const memory = await clientMemory(client.page)

  const keyToTeacher = await keyToPhone(client, rig, '赵敏')
  // The teacher's phone was measured with the setting as it was. The interval is set to 0 just for
  // the student's phone.
  await client.dispatch('setNormalSet', { SlideNavInterval: 0 })
  const keyToStudent = await keyToPhone(client, rig, '王梓涵')

  await rig.school.push(client.lessonId, { op: 'endshow' })
  await client.button('全屏放映').waitFor()
  // With the warm-up, each size is opened four times, and the median of the last three counts.
  const laterStarts = await compare(
    () => startTime(client, 300),
    () => startTime(client, 25),
    3,
  )
  return { start, memory, keyToTeacher, keyToStudent, laterStarts }
}

/** Takes two minutes, most of them the fixed pauses between pages. */
async function longLesson(client: Client, rig: Rig) {
  const start = await startTime(client, 300)
  await startShow(client, rig)
  // This has to follow the start of the show directly, while the pages are still being sent.
  const framesDuring = await framesWhileTurning(client.page)
  await allUploaded(client, 300)
  const framesAfter = await framesWhileTurning(client.page)
  return { start, framesDuring, framesAfter, memory: await clientMemory(client.page) }
}

/** Twenty sheets of paper with 300 dots per inch, chosen as a teacher does. */
async function openScan(client: Client, rig: Rig) {
  const { page } = client
  // The size is in points, 72 to an inch: 2480 pixels at 300 per inch are 8.27 inches, or 595
  // points.
  const sheet: PdfPage = { scan: await scannedSheet(page), content: '', size: [595, 842] }
  const pdf = writePdf(Array.from({ length: 20 }, () => sheet))
  const file = join(await rig.folder(), 'scan.pdf')
  await writeFile(file, pdf)

  await client.dispatch('setHasOpenedCourseware', true)
  await useTile(client, '课件', '本地课件')
  await chooseFile(client, file)
  // Both waits begin together, so the two times count from the same moment and the second includes
  // the first.
  const [sign, firstPage] = await Promise.all([
    timed(() => page.waitForFunction(() => document.querySelector('.status-column .material'))),
    timed(() => page.waitForFunction(() => document.querySelector('.lesson-content img[src^=blob]'))),
  ])
  return { size: Math.round(pdf.length / 1e6), sign, firstPage }
}

/** Grey paper with grain, which makes the picture as large as a real one. */
async function scannedSheet(page: Page): Promise<Scan> {
  const [width, height] = [2480, 3508]
  const url = await page.evaluate(
    ([width, height]) => {
      const canvas = Object.assign(document.createElement('canvas'), { width, height })
      // Each pixel is one 32-bit number. The top byte makes it opaque, and the multiplication puts
      // the same grey into the three others: 230 gives 0xffe6e6e6. The greys run from 225 to 244.
      const grain = new Uint32Array(width * height).map(
        () => 0xff_00_00_00 + 0x01_01_01 * Math.floor(225 + 20 * Math.random()),
      )
      // The same memory is read as bytes here, four to a pixel, without a copy.
      const paper = new ImageData(new Uint8ClampedArray(grain.buffer), width)
      canvas.getContext('2d')!.putImageData(paper, 0, 0)
      return canvas.toDataURL('image/jpeg', 0.9)
    },
    [width, height] as const,
  )
  return { jpeg: Buffer.from(url.split(',')[1]!, 'base64'), width, height }
}

async function allUploaded(client: ClientUnderTest, pages: number): Promise<void> {
  // Allows two seconds a page, so 50 s for 25 pages and ten minutes for 300, and looks every two
  // seconds.
  for (let seconds = 0; seconds < 2 * pages; seconds += 2) {
    // The client fetches the presentation when it has sent the last page.
    if ((await client.requests('/api/v3/lesson/presentation/fetch')).length > 0) return
    await sleep(2000)
  }
  throw new Error('The upload did not finish.')
}

async function framesWhileTurning(page: Page): Promise<number> {
  const { perSecond } = await countFrames(page, async () => {
    for (let press = 0; press < 24; press++) {
      // Two presses forward and two back, six times over. This stays within two pages of the start
      // and ends there, so both measurements turn the same pages.
      await page.keyboard.press(press % 4 < 2 ? 'ArrowRight' : 'ArrowLeft')
      await sleep(250)
    }
  })
  return perSecond
}

/** Turns from the first page to the second and back, an even number of times. */
async function keyToPhone({ page, lessonId, inviteCode }: Client, rig: Rig, name: string) {
  const phone = await (await rig.school.checkIn(name, inviteCode)).connect('student')
  let si = 1
  async function latency(): Promise<number> {
    // Leaves a pause after the previous turn, outside the measured time.
    await sleep(200)
    si = si === 1 ? 2 : 1
    // Listening starts before the key is pressed, as the message could otherwise arrive unheard.
    // The promise is awaited only by the caller.
    const arrived = timed(() => slideArrives(phone, si))
    await page.keyboard.press(si === 2 ? 'ArrowRight' : 'ArrowLeft')
    return arrived
  }
  // The 21 rounds and the warm-up make 22 turns, so the show is back on its first page, where the
  // next phone's measurement expects it.
  const times = await compare(latency, () => bareRoundTrip(page, lessonId), 21)
  phone.socket.close()
  return times
}

async function slideArrives(phone: LessonLine, si: number): Promise<void> {
  // Skips messages about anything else, such as another slide. After ten seconds without the right
  // one the signal aborts the loop with an error, so a lost message fails the measurement.
  for await (const [data] of on(phone.socket, 'message', { signal: AbortSignal.timeout(10_000) })) {
    const { op, slide } = JSON.parse(String(data)) as { op: string; slide?: { si: number } }
    if (op === 'slidenav' && slide?.si === si) return
  }
}
