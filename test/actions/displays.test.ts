import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, it } from '../support/fixtures'
import { showPdf } from '../support/slides'

it('keeps the bar on the display when its resolution drops or it is unplugged', async ({ rig }) => {
  const screen = await rig.screen('3200x1080')
  const displays = join(await rig.folder(), 'displays')
  await writeFile(displays, '1:1920x1080+0+0')
  const client = await rig.inLesson({ env: { LUMORA_DISPLAYS: displays } })
  const { page } = client
  const bar = page.locator('.actions-bar')
  const windowBox = () => page.evaluate<number[]>('[screenX, screenY, innerWidth, innerHeight]')

  async function barIsWithin(width: number, height: number): Promise<boolean> {
    const [left = 0, top = 0] = await windowBox()
    const box = (await bar.boundingBox())!
    const [x, y] = [left + box.x, top + box.y]
    return x >= 0 && y >= 0 && x + box.width <= width && y + box.height <= height
  }

  await expect.poll(windowBox).toEqual([0, 0, 1920, 1080])
  await writeFile(displays, '1:1600x900+0+0')
  await expect.poll(() => barIsWithin(1600, 900)).toBe(true)

  // During a show, with the bar dragged to the far corner, and after it.
  await showPdf(client)
  await expect.poll(windowBox).toEqual([0, 0, 1600, 900])
  await screen.drag([800, 890], [1590, 895])
  await expect.poll(async () => (await bar.boundingBox())!.x).toBeGreaterThan(1100)
  await writeFile(displays, '1:1280x720+0+0')
  await expect.poll(() => barIsWithin(1280, 720)).toBe(true)
  await screen.press('Escape')
  await page.locator('.teacher-index.lesson-quit').waitFor()
  await page.waitForTimeout(1500)
  await expect.poll(() => barIsWithin(1280, 720)).toBe(true)

  // A projector takes the show, and is unplugged.
  await writeFile(displays, '1:1280x720+0+0 2:1920x1080+1280+0')
  await expect.poll(async () => (await client.state())['displays']).toHaveLength(2)
  await client.send('move-external-screen', { left: 1280, top: 0 })
  await client.button('全屏放映').click()
  await expect.poll(windowBox).toEqual([1280, 0, 1920, 1080])
  await expect.poll(async () => (await client.state())['fullscreen']).toBe(true)
  await writeFile(displays, '1:1280x720+0+0')
  await expect.poll(() => barIsWithin(1280, 720)).toBe(true)

  // The next show ends where it began, not on the projector that is gone.
  await client.button('全屏放映').click()
  await page.locator('.teacher-index.lesson-quit').waitFor({ state: 'detached' })
  await screen.press('Escape')
  await page.locator('.teacher-index.lesson-quit').waitFor()
  await page.waitForTimeout(1500)
  expect(await windowBox()).toEqual([0, 0, 1280, 720])
})

it('keeps what lies over the slides on their display, whatever its scale, and ends no show that is elsewhere', async ({
  rig,
}) => {
  await rig.screen('3200x1080')
  const displays = join(await rig.folder(), 'displays')
  const laptop = '1:1920x1080+0+0@1.5'
  const projector = '2:1280x720+1920+0@1'
  await writeFile(displays, `${laptop} ${projector}`)
  const client = await rig.inLesson({ env: { LUMORA_DISPLAYS: displays } })
  const boundsOf = (page: Page) => page.evaluate('[screenX, screenY, innerWidth, innerHeight]')
  await client.send('open-live-avatar')
  const camera = await client.window('#/virtual-background')
  await client.send('toggle-laser', { isSmall: true })
  await client.send('open-laser')
  const spotlight = await client.window('#/laser')
  await expect.poll(() => boundsOf(camera)).toEqual([1761, 10, 154, 154])
  await expect.poll(() => boundsOf(spotlight)).toEqual([0, 0, 1920, 1080])

  await client.send('move-external-screen', { left: 1920, top: 0 })
  await expect.poll(() => boundsOf(client.page)).toEqual([1920, 0, 1280, 720])
  await expect.poll(() => boundsOf(camera)).toEqual([3046, 10, 154, 154])
  await expect.poll(() => boundsOf(spotlight)).toEqual([1920, 0, 1280, 720])
  await client.send('toggle-laser', { isSmall: true })
  await expect.poll(() => boundsOf(spotlight)).toEqual([3086, 646, 84, 44])

  await showPdf(client)
  await writeFile(displays, projector)
  await client.page.waitForTimeout(2000)
  expect((await client.state())['fullscreen']).toBe(true)
  await writeFile(displays, `${laptop} ${projector}`)
  await expect.poll(async () => (await client.state())['displays']).toHaveLength(2)
  await writeFile(displays, laptop)
  await expect.poll(async () => (await client.state())['fullscreen']).toBe(false)
  await expect.poll(() => boundsOf(client.page)).toEqual([0, 0, 1920, 1080])
  await expect.poll(() => boundsOf(camera)).toEqual([1766, 10, 154, 154])
  await expect.poll(() => boundsOf(spotlight)).toEqual([1806, 1006, 84, 44])
})

it('brings the home page to the remaining display in its own size', async ({ rig }) => {
  await rig.screen('3200x1080')
  const displays = join(await rig.folder(), 'displays')
  await writeFile(displays, '1:1920x1080+0+0 2:1280x720+1920+0')
  const client = await rig.signedIn({ env: { LUMORA_DISPLAYS: displays } })
  const bounds = () => client.page.evaluate('[screenX, screenY, innerWidth, innerHeight]')
  await client.send('move-external-screen', { left: 1920, top: 0 })
  await client.send('toggle-maximize', false)
  await expect.poll(bounds).toEqual([2040, 40, 1040, 640])
  await client.page.waitForTimeout(600)
  await writeFile(displays, '1:1920x1080+0+0')
  await expect.poll(bounds).toEqual([440, 220, 1040, 640])
})
