import { useTile } from '../support/actions-bar'
import { expect, it } from '../support/fixtures'
import { cameraArgs, watchCaptures } from '../support/media'
import { stateInPage } from '../support/page-store'

it('listens, films and records nothing while its window is closed, though just asked to', async ({
  rig,
  school,
}) => {
  await rig.screen('1280x720')
  const client = await rig.signedIn({ as: '陈志远', args: await cameraArgs('red') })
  const { page, button } = client
  const addin = await rig.addin(client)
  await addin.until(({ userName }) => userName)
  const captures = await watchCaptures(page)
  const companion = page.locator('.lecture-float-layer')
  /** PowerPoint is linked, so the window is only hidden. What would begin gets the time to. */
  async function closeDuring(isDone: () => Promise<unknown>): Promise<void> {
    await client.send('win-close', {})
    await expect.poll(isDone).toBeTruthy()
    await page.waitForTimeout(3000)
    expect([await captures(), await companion.count()]).toEqual([[], 0])
    await client.send('show-main-win')
  }

  // The service takes its time to open a lesson that starts with the companion.
  await button('开启授课').click()
  const form = page.locator('form')
  await form.getByRole('switch').click()
  await school.fail('/api/v3/lesson/add', { times: 1, delayMs: 1000 })
  await button('开启授课', form).click()
  await closeDuring(() => stateInPage(client, 'lesson?.inviteCode'))
  await companion.locator('.logo').waitFor()

  // The live's dialog, which has the camera on, still loads.
  const code = /live-start/
  let load = () => {}
  const isWanted = new Promise<void>(resolve => (load = resolve))
  await page.route(code, route => isWanted.then(() => route.continue()))
  const isAsked = page.waitForRequest(code)
  await useTile(client, '课堂互动', '开启直播')
  await button('视频直播').click()
  await isAsked
  await closeDuring(async () => (load(), true))
  expect(await page.getByRole('dialog').count()).toBe(0)

  // A Tencent Meeting that is to be recorded starts late.
  const meeting = page.frameLocator('#txcontroller')
  await useTile(client, '课堂互动', '腾讯会议')
  await page.getByText('陈志远（学校）').hover()
  await page.getByRole('option', { name: '陈志远（个人）' }).click()
  await button('确定').click()
  await meeting.getByRole('radio').first().check()
  await school.fail('/authorize/meeting/start', { times: 1, delayMs: 1000 })
  await meeting.getByRole('button', { name: '开启会议' }).click()
  await closeDuring(() => stateInPage(client, 'enableTXMeet'))
  await page.getByText('屏幕录制中').waitFor()
})
