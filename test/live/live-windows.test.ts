/*
 * Follows the camera and the mix into windows of their own and judges them by the colour and
 * movement of their pictures. The first test works from the start dialog, before a live runs; the
 * second has a live running and opens the preset window beside it. Both give the client a red
 * camera, so that red tells whose picture is showing. Effects are mostly polled for, because a
 * press in one window shows in another a moment later.
 */
import type { Page } from 'playwright-core'
import { expect, it } from '../support/fixtures'
import { cameraArgs, colourOf, isMoving, watchCaptures } from '../support/media'
import { openVideoDialog, startingCapture, startVideoLive } from '../support/video-live'

const sizeOf = (page: Page) => page.evaluate(() => [innerWidth, innerHeight])

/** The bar's buttons are there only while the pointer is over it. */
async function press(avatar: Page, name: string): Promise<void> {
  // Enter goes to the button by focus, so the pointer stays where the hover left it and the bar
  // stays open.
  await avatar.locator('.microphone').hover()
  await avatar.getByRole('button', { name }).press('Enter')
}

it('shows the camera and the mix in their own windows, folds the camera and closes it', async ({ rig }) => {
  await rig.screen('1280x720')
  const client = await rig.inLesson({ args: await cameraArgs('red') })
  const captures = await watchCaptures(client.page)
  const dialog = await openVideoDialog(client)
  const avatar = await client.window('#/virtual-background')
  const camera = avatar.locator('.picture')
  await expect.poll(() => colourOf(camera)).toBe('red')
  await press(avatar, '圆形')
  await avatar.locator('.video-box.round').waitFor()

  // Without the screen the camera fills the mix.
  await client.button('屏幕', dialog).first().click()
  await avatar.locator('.video-box.rect').waitFor()
  await client.send('open-live-preview')
  const mix = (await client.window('#/live-preview')).locator('.live-preview')
  await expect.poll(() => colourOf(mix)).toBe('red')
  await expect.poll(() => isMoving(mix)).toBe(true)
  await client.send('close-live-preview')
  await startingCapture(client.page, () => client.button('屏幕', dialog).first().click())

  await dialog.getByText('自定义', { exact: true }).click()
  await press(avatar, '收起')
  await expect.poll(() => sizeOf(avatar)).toEqual([70, 28])
  await avatar.getByRole('button', { name: '展开' }).press('Enter')
  await expect.poll(() => sizeOf(avatar)).toEqual([154, 154])
  await expect.poll(() => isMoving(camera)).toBe(true)

  // Two at this point: the camera, and the screen that was started again above. Closing the
  // camera's window has to bring this down to the screen's one.
  const videoCaptures = async () => (await captures()).filter(kind => kind === 'video').length
  await expect.poll(videoCaptures).toBe(2)
  await press(avatar, '关闭')
  await dialog.getByRole('button', { name: '摄像头', pressed: false }).first().waitFor()
  await expect.poll(videoCaptures).toBe(1)

  await client.button('摄像头', dialog).first().click()
  await expect.poll(() => isMoving(camera)).toBe(true)
})

it('keeps the camera of a running live while the next one is prepared, and notices when it is closed', async ({
  rig,
}) => {
  const screen = await rig.screen('1280x720')
  const client = await rig.inLesson({ args: await cameraArgs('red') })
  const avatars = () => client.pages().filter(page => page.url().includes('#/virtual-background'))
  // Read from a picture of the whole screen, not of a page. The pattern below wants a first hex
  // digit of d, e or f, so a red part of at least 0xd0, or 208.
  const corner = async () => (await screen.screenshot()).color(1140, 30)
  await startVideoLive(client, await openVideoDialog(client))
  await expect.poll(corner).toMatch(/^#[def]/)

  await client.send('open-live-preset', {})
  const preset = await client.window('#/preset')
  await preset.locator('.video-device:not([inert])').waitFor()
  await preset.getByRole('radio', { name: '自定义' }).click()
  await preset.locator('[data-use="video"]').waitFor()
  await preset.close()
  // A poll would pass at once, while the camera is still there. The pause gives the closed window
  // time to take the camera along, and the single look after it shows that it didn't.
  await client.page.waitForTimeout(500)
  expect(await corner()).toMatch(/^#[def]/)

  await avatars()[0]!.close()
  await client.page.getByRole('button', { name: '摄像头', pressed: false }).first().waitFor()
})
