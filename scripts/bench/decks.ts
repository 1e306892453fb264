/*
 * Compares turning slides in a deck of 100 with a deck of 10, and the frame rate while the long
 * deck is being uploaded with the rate afterwards. Each deck gets a client of its own, so the
 * second starts without the first one's slides. The short deck serves only as the baseline for the
 * turning time.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { openLibrary, showDeck } from '../../test/support/decks'
import type { Rig } from '../../test/support/rig'
import { inNewClient, type Client } from './lesson-client'
import { countFrames, median, ratio, type Bench, type Figure } from './measure'

export async function measure({ service }: Bench): Promise<Figure[]> {
  const short = await inNewClient(service, (client, rig) => teach(client, rig, 10))
  const long = await inNewClient(service, (client, rig) => teach(client, rig, 100))
  return [
    {
      what: 'Turning a slide of a deck of 100, against one of 10',
      measured: ratio({ ours: long.turn, baseline: short.turn }),
      wanted: 'at most 1.5 times',
    },
    {
      what: 'Frames while turning slides and the pictures are made, against afterwards',
      measured: ratio({ ours: long.framesDuring, baseline: long.framesAfter }, 'a second'),
      wanted: 'at least 0.9 times',
    },
  ]
}

async function teach(client: Client, rig: Rig, length: number) {
  const { page } = client
  const updates = () => client.requests('/api/v3/lesson/presentation/update-slides')
  // The upload counts as finished once the service has received an update that is marked as
  // complete.
  const isComplete = async () =>
    (await rig.school.received()).some(
      message => message.op === 'presentationupdated' && message.datacompleted,
    )

  await rig.school.control('deck', { title: 'Bench', length })
  await openLibrary(client)
  await showDeck(client, 'Bench')
  // The first update request shows that the upload has begun, so the frames counted next fall
  // within it.
  while ((await updates()).length === 0) await sleep(500)
  const framesDuring = await framesWhileTurning(page)
  // Looks every three seconds and allows six seconds a slide, which is 600 for a deck of 100. Only
  // the pauses are counted, not the time the checks take.
  for (let seconds = 0; !(await isComplete()); seconds += 3) {
    if (seconds > 6 * length) throw new Error('The upload did not finish.')
    await sleep(3000)
  }
  const framesAfter = await framesWhileTurning(page)

  const times: number[] = []
  // An even number of presses ends on the slide where it began. The twelve presses of each frame
  // count do the same, so the first key can always go forward.
  for (let press = 0; press < 22; press++) {
    await sleep(100)
    times.push(await turnTime(page, keyOf(press)))
  }
  return { framesDuring, framesAfter, turn: median(times) }
}

/** Back and forth between the first two slides, which have no builds. */
const keyOf = (press: number) => (press % 2 === 0 ? 39 : 37)

async function framesWhileTurning(page: Page): Promise<number> {
  const { perSecond } = await countFrames(page, async () => {
    for (let press = 0; press < 12; press++) {
      await turnTime(page, keyOf(press))
      await sleep(500)
    }
  })
  return perSecond
}

/** From the key until the new slide is painted. */
const turnTime = (page: Page, keyCode: number) =>
  page.evaluate(async keyCode => {
    // Starts just after a frame has begun, so that the times do not depend on when the call
    // happened to arrive.
    await new Promise(requestAnimationFrame)
    const started = performance.now()
    document.dispatchEvent(new KeyboardEvent('keydown', { keyCode }))
    await new Promise(requestAnimationFrame)
    // A frame callback runs before its frame is painted, so one more task is needed to get past
    // the painting.
    await new Promise(resolve => setTimeout(resolve))
    return performance.now() - started
  }, keyCode)
