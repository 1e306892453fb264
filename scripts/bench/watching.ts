/*
 * Measures how far a student's picture lags behind the teacher's screen. The teacher's page is
 * painted white or black, and the student's page watches its video until that colour arrives; the
 * difference of the two times is one delay. This runs first in the default definition, then in the
 * last one of the menu. The student has to join before the first reading, and the colours must
 * alternate, or a picture from the round before would pass for the new one.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { openVideoDialog, startVideoLive } from '../../test/support/video-live'
import { cameraArgs } from '../../test/support/media'
import { Rig } from '../../test/support/rig'
import { median, type Bench, type Figure } from './measure'

export async function measure({ service }: Bench): Promise<Figure[]> {
  const rig = new Rig(service)
  try {
    // Before the screen, so that the student's window is not part of the broadcast.
    const { page } = await rig.asStudent()
    await rig.screen()
    const teacher = await rig.inLesson({ args: await cameraArgs('red') })
    await startVideoLive(teacher, await openVideoDialog(teacher))
    await page.locator('.join-strip button').click()
    const scaled = await delay(teacher.page, page)
    await page.locator('.definition-menu').hover()
    await page.getByRole('menuitemradio').last().click()
    const original = await delay(teacher.page, page)
    return [
      {
        what: 'Delay from the teacher’s screen to a student, in the original definition',
        measured: original,
      },
      { what: 'The same in the default definition, which the service encodes again', measured: scaled },
    ]
  } finally {
    await rig.stop()
  }
}

/** The teacher's window turns white and black in turn. Both pages read the same clock. */
async function delay(teacher: Page, student: Page): Promise<string> {
  await student.waitForFunction(() => document.querySelector('video')!.played.length > 0)
  // A player starts at the last key frame and catches up from there.
  await sleep(10_000)
  const delays: number[] = []
  // Ten rounds, of which the first is dropped: no opposite colour was painted just before it, so a
  // bright page could pass for white. The median is the fifth of the nine others. The last round
  // is black, so a second call starts with a change again.
  for (let round = 0; round <= 9; round++) {
    const isWhite = round % 2 === 0
    const shown = await paint(teacher, isWhite)
    delays.push((await whenSeen(student, isWhite)) - shown)
  }
  return `${Math.round(median(delays.slice(1)))} ms`
}

const paint = (teacher: Page, isWhite: boolean) =>
  teacher.evaluate(isWhite => {
    const cover = document.getElementById('cover') ?? document.body.appendChild(document.createElement('div'))
    cover.id = 'cover'
    cover.style.cssText = `position: fixed; inset: 0; z-index: 9999; background: ${isWhite ? 'white' : 'black'}`
    // Taken when the style is set, so the delay includes the teacher's own drawing.
    return Date.now()
  }, isWhite)

async function whenSeen(student: Page, isWhite: boolean): Promise<number> {
  const time = await student.waitForFunction(
    isWhite => {
      const video = document.querySelector('video')!
      const context = new OffscreenCanvas(40, 30).getContext('2d', { willReadFrequently: true })!
      context.drawImage(video, 0, 0, 40, 30)
      const level = context.getImageData(12, 15, 1, 1).data[1]!
      // One green value, right of nothing but the cover, decides. A level between 55 and 200, as
      // in a blend of two frames, matches neither colour and the wait goes on. The time is read in
      // the page, so only the polling of 30 ms blurs it, not the way back.
      return (isWhite ? level > 200 : level < 55) && Date.now()
    },
    isWhite,
    { polling: 30 },
  )
  return Number(await time.jsonValue())
}
