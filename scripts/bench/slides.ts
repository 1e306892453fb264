import { once } from 'node:events'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import type { ClientUnderTest } from '../../test/support/client'
import { Rig } from '../../test/support/rig'
import { openPdf } from '../../test/support/slides'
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

/** Before the third page is drawn: the wait after opening, and two pauses between pages. */
const fixedWaits = 1500 + 2 * 300

export async function measure({ service }: Bench): Promise<Figure[]> {
  const starts = await inNewClient(service, client =>
    compare(
      () => startTime(client, 300),
      () => startTime(client, 25),
      3,
    ),
  )
  const short = await inNewClient(service, (client, rig) => teach(client, rig, 25))
  const long = await inNewClient(service, (client, rig) => teach(client, rig, 300))
  const { ours: key, baseline: roundTrip } = short.keyToPhone
  return [
    {
      what: "A key press reaches the teacher's phone",
      measured: `${key.toFixed(1)} ms (bare round trip ${roundTrip.toFixed(1)} ms)`,
      wanted: `at most 3 round trips and a frame: ${(3 * roundTrip + frameTime).toFixed(1)} ms`,
    },
    {
      what: 'The lesson can start with 300 pages, against 25, without the fixed waits',
      measured: ratio(starts),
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

type Client = Awaited<ReturnType<Rig['inLesson']>>

async function inNewClient<Result>(
  service: Bench['service'],
  work: (client: Client, rig: Rig) => Promise<Result>,
) {
  const rig = new Rig(service, reason => {
    throw new Error(reason)
  })
  try {
    await rig.school.control('reset')
    return await work(await rig.inLesson(), rig)
  } finally {
    await rig.stop()
  }
}

/** From opening a PDF until the lesson can start. */
async function startTime(client: Client, pages: number): Promise<number> {
  // Polled on every frame: a locator backs off to half a second.
  const reaches = (status: string) =>
    client.page.waitForFunction(status => document.querySelector(`.teacher-index.${status}`) !== null, status)
  await openPdf(client, { pages })
  return (await timed(() => reaches('lesson-waiting').then(() => reaches('lesson-qr')))) - fixedWaits
}

/** One lesson from a PDF of so many pages. */
async function teach(client: Client, rig: Rig, pages: number) {
  const { page, lessonId, inviteCode } = client
  const phone = await (await rig.school.checkIn('赵敏', inviteCode)).connect('student')

  await startTime(client, pages)
  await rig.school.push(lessonId, { op: 'tryshowpresentation' })
  await phone.next('slidenav')

  const framesDuring = await framesWhileTurning(page)
  await allUploaded(client, pages)
  const framesAfter = await framesWhileTurning(page)
  const memory = (await processMemory(page.context().browser()!)).reduce((sum, size) => sum + size, 0)
  let presses = 0
  const keyToPhone = await compare(
    () => keyLatency(page, phone, presses++ % 2 ? 'ArrowLeft' : 'ArrowRight'),
    () => bareRoundTrip(page, lessonId),
    21,
  )
  phone.socket.close()
  return { memory, framesDuring, framesAfter, keyToPhone }
}

async function allUploaded(client: ClientUnderTest, pages: number): Promise<void> {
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
      await page.keyboard.press(press % 4 < 2 ? 'ArrowRight' : 'ArrowLeft')
      await sleep(250)
    }
  })
  return perSecond
}

async function keyLatency(page: Page, phone: LessonLine, key: string): Promise<number> {
  await sleep(200)
  const arrived = timed(() => once(phone.socket, 'message'))
  await page.keyboard.press(key)
  return arrived
}
