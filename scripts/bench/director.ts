/*
 * Compares the frame rate of the scheme editor while a shape is dragged with its rate at rest. The
 * scheme has 50 slides, so work that grows with the whole scheme shows up in the drag. Still and
 * busy samples alternate, so a change in the machine's load touches both, and the medians are
 * compared.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { createScheme, openDirector } from '../../test/director/director'
import { editorReady, pointOf } from '../../test/director/editor'
import { Rig } from '../../test/support/rig'
import { countFrames, median, type Bench, type Figure } from './measure'

/** A frame is dragged in circles, with a pointer move at least once per screen frame, and released. */
async function dragging(rig: Rig): Promise<Figure> {
  const client = await rig.signedIn()
  // Repeats the given layouts until there are 50 slides. With eight layouts the slides take 5, 6,
  // 7, 0, 1 and so on. The ids are cleared, or the copies of a layout would share one.
  const scheme = await createScheme(await rig.school.phoneOf('林晓燕'), {
    slides: layouts =>
      Array.from({ length: 50 }, (_, at) => ({ ...layouts[(at + 5) % layouts.length]!, id: undefined })),
  })
  const page = await openDirector(client, scheme)
  await editorReady(page)
  await page.locator('.director-editor-canvas [data-use=user]').first().click()

  async function drag(): Promise<void> {
    const [x, y] = await pointOf(page.locator('.selection-frame'), 0.25, 0)
    await page.mouse.move(x, y)
    await page.mouse.down()
    // The moves are not awaited one by one, because their replies would then set the pace. They
    // are all awaited before the button is released, so the release comes last.
    const moves: Promise<void>[] = []
    for (let step = 1; step <= 200; step++) {
      // Step 100 completes one circle and step 200 a second, with a radius of 100 pixels. The drag
      // ends one pixel to the right of where it was pressed.
      const angle = (step / 100) * 2 * Math.PI
      moves.push(page.mouse.move(x + 1 + 100 * Math.sin(angle), y + 100 - 100 * Math.cos(angle)))
      await sleep(10)
    }
    await Promise.all(moves)
    await page.mouse.up()
  }

  const still: number[] = []
  const busy: number[] = []
  while (busy.length < 5) {
    still.push((await countFrames(page, 2000)).perSecond)
    busy.push((await countFrames(page, drag)).perSecond)
  }
  const share = Math.round((100 * median(busy)) / median(still))
  return {
    what: 'Frames while a shape is dragged in a scheme of 50 slides, against the still editor',
    measured: `${share} % (${Math.round(median(busy))} to ${Math.round(median(still))} a second)`,
    wanted: 'at least 90 %',
  }
}

export async function measure({ service }: Bench): Promise<Figure[]> {
  const rig = new Rig(service)
  try {
    if (process.platform === 'linux') await rig.screen()
    return [await dragging(rig)]
  } finally {
    await rig.stop()
  }
}
