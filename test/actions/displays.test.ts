import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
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
