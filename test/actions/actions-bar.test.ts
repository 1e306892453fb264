import type { Locator } from 'playwright-core'
import { pressBar, useTile } from '../support/actions-bar'
import { expect, it } from '../support/fixtures'
import { cameraArgs } from '../support/media'
import { deviceButton, startMeeting } from '../support/meeting'
import { dispatchInPage, stateInPage } from '../support/page-store'
import { showPdf } from '../support/slides'

it('is dragged, folded and used with a real pointer, and stays in the window', async ({
  screen,
  inLesson: client,
}) => {
  const { page, button } = client
  const bar = page.locator('.actions-bar')
  const menu = page.locator('.bar-menu')
  const box = async (locator: Locator) => (await locator.boundingBox())!
  async function centre(locator: Locator): Promise<[number, number]> {
    await locator.waitFor()
    const { x, y, width, height } = await box(locator)
    const [left, top] = await page.evaluate<[number, number]>('[screenX, screenY]')
    return [Math.round(left + x + width / 2), Math.round(top + y + height / 2)]
  }
  const click = async (locator: Locator) => screen.click(...(await centre(locator)))

  // Expanded, it stays docked. A click elsewhere closes a menu.
  const docked = await box(bar)
  await screen.drag(await centre(button('更多')), [600, 500])
  expect(await box(bar)).toEqual(docked)
  for (const name of ['课件', '课堂互动', '更多']) {
    await click(button(name))
    await page.getByRole('group', { name }).waitFor()
  }
  await screen.click(100, 300)
  await menu.waitFor({ state: 'detached' })

  await showPdf(client)
  await button('更多').waitFor({ state: 'hidden' })
  await screen.point(...(await centre(bar.locator('.handle'))))
  // A drag by a button does not press it.
  await screen.drag(await centre(button('结束授课')), [2, 2])
  await expect.poll(() => box(bar)).toMatchObject({ x: expect.closeTo(0.5, -0.5), y: 0 })
  expect(await page.getByRole('dialog').count()).toBe(0)

  await click(button('更多'))
  await menu.waitFor()
  const { x, y } = await box(menu)
  expect([x >= 0, y >= docked.height - 10]).toEqual([true, true])
  await click(button('邀请', menu))
  await page.getByRole('region', { name: '邀请' }).waitFor()
  await menu.waitFor({ state: 'detached' })

  await screen.point(...(await centre(bar.locator('.handle'))))
  await click(button('手动收起'))
  await screen.drag(await centre(button('点击展开')), [20, 4])
  await page.waitForTimeout(150)
  await click(button('点击展开'))
  await bar.locator('.handle').waitFor()
  await expect.poll(async () => (await box(bar)).y).toBe(0)

  await client.invoke('teacher-lesson-exitscreen')
  await client.send('index-win-resize', { type: 'main-resize', params: { width: 1100, height: 700 } })
  await expect.poll(() => page.evaluate('innerWidth')).toBeLessThan(1200)
  await expect.poll(async () => Math.min((await box(bar)).x, (await box(bar)).y)).toBeGreaterThanOrEqual(0)
})

it('closes the menu when a pointer tool is chosen', async ({ inLesson: client }) => {
  await useTile(client, '课堂互动', '聚光灯')
  await client.window('#/laser')
  expect(await client.page.locator('.bar-menu').count()).toBe(0)
})

it('takes a double click for a single one', async ({ rig }) => {
  const client = await rig.inLesson({ args: await cameraArgs('red') })
  const { page, button } = client
  await pressBar(client, '课堂互动')
  // The second click lands beside the live options, which are narrower than this menu.
  await button('开启直播').dblclick()
  await page.waitForTimeout(200)
  await button('互动直播').dblclick()
  const microphone = page.getByRole('switch', { name: '麦克风' })
  await expect.poll(() => microphone.getAttribute('aria-checked')).toBe('true')
  await microphone.dblclick()
  await page.waitForTimeout(200)
  expect(await microphone.getAttribute('aria-checked')).toBe('false')
})

it('reminds the class once, and again only after a failure', async ({ inLesson: client, school }) => {
  const { page, button, inviteCode } = client
  const path = '/api/v3/lesson/start-lesson-notify'
  const { phone } = await school.checkIn('Priya Nair', inviteCode)
  const reminders = async () => JSON.stringify(await phone.get('/phone/calls/reminders'))
  const send = async () => {
    await useTile(client, '更多', '上课提醒')
    await button('立即发送').click()
  }
  await school.fail(path, { status: 500 })
  await send()
  await expect.poll(() => client.requests(path)).toHaveLength(1)
  expect(await reminders()).not.toContain(inviteCode)
  await send()
  await page.getByText('上课提醒发送成功').waitFor()
  expect(await reminders()).toContain(inviteCode)

  await page.reload()
  await useTile(client, '更多', '已发送提醒')
  await page.locator('.bar-menu').waitFor({ state: 'detached' })
  expect(await page.getByRole('dialog').count()).toBe(0)
})

it('opens its tools, refuses a second broadcast, and ends the lesson', async ({
  inLesson: client,
  school,
}) => {
  const { page, button, lessonId } = client
  await expect.poll(() => page.getByRole('timer').textContent()).toMatch(/^\d\d:\d\d:\d\d$/)
  await useTile(client, '课堂互动', '投稿')
  await expect.poll(client.route).toBe('#/contributions')
  await useTile(client, '课堂互动', '板书')
  await expect.poll(client.route).toBe('#/board?type=')
  await useTile(client, '更多', '成员')
  await expect.poll(client.route).toContain('#/teacher')
  await useTile(client, '课堂互动', '随机点名')
  expect([await stateInPage(client, 'visibleMembers'), await stateInPage(client, 'visibleRollcall')]).toEqual(
    [false, true],
  )

  await client.dispatch('setFeatureFlags', { vote: true })
  await useTile(client, '课堂互动', '表情已开启')
  await expect
    .poll(async () => JSON.stringify(await client.requests('/api/v3/user/update-config')))
    .toContain('"show_emoji":0')

  await useTile(client, '课堂互动', '开启直播')
  await button('返回', page.locator('.bar-menu')).click()
  await dispatchInPage(client, 'setEnableTXMeet', true)
  await button('开启直播').click()
  await page.getByText('请先结束腾讯会议').waitFor()
  expect(await button('语音直播').count()).toBe(0)

  await pressBar(client, '结束授课')
  await button('结束授课', page.locator('dialog')).click()
  await expect.poll(client.route).toContain('#/index')
  expect((await school.lesson(lessonId)).endedAt).not.toBeNull()
})

it('switches the meeting’s devices and takes over a share', async ({ rig, school }) => {
  const client = await rig.inLesson({ args: await cameraArgs('red') })
  const { page, button } = client
  const meeting = async () => (await client.state())['meeting'] as object
  await startMeeting(client, school, 3)
  await expect.poll(meeting).toMatchObject({ joined: true, audio: true, video: true })
  await deviceButton(client, '摄像头').click()
  await expect.poll(meeting).toMatchObject({ video: false })
  await client.dispatch('changeMeeting', { canEnableCamera: false, otherscreen: true })
  await expect.poll(() => stateInPage(client, 'meeting.canEnableCamera')).toBe(false)
  await dispatchInPage(client, 'setShareInfo', { uid: 7, sharename: '马天佑' })

  await deviceButton(client, '摄像头').click()
  await pressBar(client, '麦克风')
  await expect.poll(meeting).toMatchObject({ audio: false, video: false })

  await useTile(client, '更多', '切换为学生')
  await button('我知道了').click()
  await useTile(client, '课堂互动', '腾讯会议')
  await page.getByText('请先结束直播').waitFor()

  await pressBar(client, '共享屏幕')
  await page.getByText('马天佑正在共享，确定要停止该共享吗？').waitFor()
  await button('确认').click()
  await expect.poll(client.route).toBe('#/sharingoptions')
  await expect
    .poll(async () => JSON.stringify(await school.log()))
    .toContain('"share_id":7,"replace_user":"陈志远"')
})
