/*
 * Checks the live dialog's preview and the device settings against fake cameras and microphones.
 * The tests judge by the colour and movement of the picture, by the lit bars of a sound test and
 * by the list of running captures, which also shows whether a device has been let go. Pulled
 * devices are simulated inside the page, while the choices in the settings window are checked
 * across a real restart.
 */
import type { Page } from 'playwright-core'
import { useTile } from '../support/actions-bar'
import type { ClientUnderTest } from '../support/client'
import { expect, it } from '../support/fixtures'
import { cameraArgs, colourOf, isMoving, watchCaptures } from '../support/media'

async function openPreview(client: ClientUnderTest) {
  await useTile(client, '课堂互动', '开启直播')
  await client.button('互动直播').click()
  return client.page.locator('.dialog-live-start')
}

const litBars = (page: Page, device: string) => page.getByRole('group', { name: device }).locator('.lit')

/** From now on, the page finds every device except those of this kind. */
const pullDevices = (page: Page, kind: MediaDeviceKind) =>
  page.evaluate(pulled => {
    const { mediaDevices } = navigator
    // Binds the prototype's own method, not the override from an earlier call. Each call therefore
    // filters the full list: pulling 'videoinput' after 'audioinput' brings the microphones back.
    const list = MediaDevices.prototype.enumerateDevices.bind(mediaDevices)
    mediaDevices.enumerateDevices = async () => (await list()).filter(({ kind }) => kind !== pulled)
    // The page learns of a change through this event; replacing the function alone would go
    // unnoticed until it next asks for the list.
    mediaDevices.dispatchEvent(new Event('devicechange'))
  }, kind)

it('previews the camera, tests the devices, and notices those that are pulled', async ({ rig }) => {
  const client = await rig.inLesson({ args: await cameraArgs('red') })
  const { page, button } = client
  const captures = await watchCaptures(page)
  const preview = await openPreview(client)
  await expect.poll(() => colourOf(preview)).toBe('red')
  await expect.poll(() => isMoving(preview)).toBe(true)
  const microphone = preview.getByRole('switch', { name: '麦克风' })
  // Switched off here so that the check after the settings have closed can tell that the
  // microphone came on again.
  await microphone.uncheck()

  // The settings take the camera over. One sound test runs at a time.
  await button('设置', preview).click()
  const settings = page.locator('.device-dialog')
  await expect.poll(() => colourOf(settings)).toBe('red')
  await settings.getByRole('tab', { name: '音频' }).click()
  await button('检测麦克风').click()
  await litBars(page, '麦克风').first().waitFor()
  // 'audio' alone means that the camera was let go when the settings moved on to the sound tab.
  await expect.poll(captures).toEqual(['audio'])
  await button('检测扬声器').click()
  await litBars(page, '扬声器').first().waitFor()
  expect(await litBars(page, '麦克风').count()).toBe(0)
  // The speaker test needs no capture, so the list empties once the microphone's test has stopped.
  await expect.poll(captures).toEqual([])

  await button('关闭', settings).click()
  await expect.poll(() => colourOf(preview)).toBe('red')
  expect(await microphone.isChecked()).toBe(true)

  await pullDevices(page, 'audioinput')
  await preview.getByRole('switch', { name: '未检出' }).click()
  await page.locator('.toast').getByText('未检测到麦克风').waitFor()
  expect(await button('开启', preview).isDisabled()).toBe(true)
  await button('关闭', preview).click()
  await expect.poll(captures).toEqual([])

  // A camera that is plugged in after the dialog has opened.
  await pullDevices(page, 'videoinput')
  await openPreview(client)
  await page.locator('.toast').getByText('打开摄像头失败').waitFor()
  // Pulling another kind puts the cameras back in the list and fires the event, which is how a
  // camera gets plugged in here.
  await pullDevices(page, 'audiooutput')
  await expect.poll(() => colourOf(preview)).toBe('red')
})

it('keeps the choices of the settings window over a restart', async ({ rig }) => {
  const client = await rig.signedIn({ args: await cameraArgs('green', { silent: true }) })
  const openSettings = async (tabtype: string) => {
    await client.send('index-open-setting', { router: 'setting', query: { tabtype } })
    return client.window('#/setting')
  }
  const microphoneOf = (page: Page) => page.getByRole('group', { name: '麦克风' })

  // A tab type that isn't a number must still open the window, with the microphone's settings in
  // view. The '2' below opens it on the camera's preview instead.
  const page = await openSettings('no number')
  const list = microphoneOf(page).getByRole('combobox')
  // The list is filled with some delay, so the test waits for a current device before it chooses
  // another.
  await expect.poll(() => list.inputValue()).not.toBe('')
  await list.click()
  await page.getByRole('option', { name: 'Fake Audio Input 2' }).click()
  await microphoneOf(page).getByRole('slider').press('Home')
  // Waiting for the new volume in the client's state keeps the restart from overtaking the change.
  await expect.poll(client.state).toMatchObject({ normalSet: { microphoneVolume: 0 } })

  await client.restart()
  const again = await openSettings('2')
  await expect.poll(() => colourOf(again.locator('.preview'))).toBe('green')
  await again.getByRole('tab', { name: '音频' }).click()
  await expect.poll(() => microphoneOf(again).getByRole('combobox').inputValue()).toBe('Fake Audio Input 2')

  // A silent microphone lights no bar.
  const captures = await watchCaptures(again)
  await client.button('检测麦克风', again).click()
  await expect.poll(captures).toEqual(['audio'])
  // That nothing lights up can't be polled for: a count of 0 would pass at once. The test gives
  // the running capture time to light a bar instead.
  await again.waitForTimeout(600)
  expect(await litBars(again, '麦克风').count()).toBe(0)
})
