/*
 * Sends problems to the class, extends their time and collects them, first by mouse and then by
 * real key presses, and checks the clock on the slide. The service is made to refuse requests or
 * drop the socket, and the client may show only what the service has confirmed. The clock is
 * compared within wide bounds, since it runs on during the test.
 */
import type { Page } from 'playwright-core'
import { slideNumbers } from '../support/addin'
import type { ClientUnderTest } from '../support/client'
import { expect, it } from '../support/fixtures'
import { stateInPage } from '../support/page-store'
import { sendProblem } from '../support/problems'
import { useRealFocus } from '../support/real-focus'

const bodies = async (client: ClientUnderTest, name: string) =>
  (await client.requests(`/api/v3/lesson/problem/${name}`)).map(({ body }) => body)

/** The seconds on the slide's clock. */
async function clock(page: Page): Promise<number> {
  // A clock of 04:59 gives 4 * 60 + 59 = 299.
  const [minutes, seconds] = (await page.locator('.rolex .time').innerText()).split(':').map(Number)
  return minutes! * 60 + seconds!
}

it('sends, extends and collects by mouse, and believes only the service', async ({ inShow, school }) => {
  const { page, button, addin, lessonId } = inShow
  const other = await sendProblem(inShow, slideNumbers.vote)
  await page.locator('.rolex .time').waitFor()
  // `count` does not wait. The clock is awaited first, or 延时 might be missing merely because
  // nothing had been drawn yet.
  expect(await button('延时').count()).toBe(0)

  await addin.goTo(slideNumbers.singleChoice)
  await button('发送题目').click()
  // The QR code that a phone asks for lies over the choice of the time limit.
  await school.push(lessonId, { op: 'tryzoomqrcode', qrcode: 99 })
  await button('继续上课').click()
  await button('自定义时间').click()
  expect(await button('发送').isDisabled()).toBe(true)
  // The minutes are rounded: 4.6 becomes 5, which is sent as a limit of 300 seconds.
  await page.keyboard.type('4.6')
  await school.fail('/api/v3/lesson/problem/unlock', { code: 500 })
  // Listening starts together with the click, because the line about the refusal could be logged
  // before a later wait began.
  await Promise.all([
    page.waitForEvent('console', line => line.text().startsWith('unlockOrDelay')),
    button('发送').click(),
  ])
  // A double click must send one request. With the other slide's problem and the refused attempt
  // that makes three, and the last is the one examined.
  await button('发送').dblclick()
  await button('延时').waitFor()
  expect(await bodies(inShow, 'unlock')).toHaveLength(3)
  expect((await bodies(inShow, 'unlock'))[2]).toMatchObject({
    limit: 300,
    slideIndex: slideNumbers.singleChoice - 1,
  })

  await button('延时').click()
  await button('5 分钟').click()
  await button('发送').click()
  // Five more minutes on top of nearly 300 seconds give almost 600. A clock that merely started
  // again at 300 would stay below the bound.
  await expect.poll(() => clock(page)).toBeGreaterThan(500)

  // Neither another problem's end nor a refused collection stops this clock.
  await school.push(lessonId, { op: 'problemfinished', prob: other })
  await school.fail('/api/v3/lesson/problem/finish', { code: 500 })
  await Promise.all([page.waitForResponse(/finish/), button('收题').click()])
  // A falling clock shows that the problem still runs after the service refused to end it.
  const before = await clock(page)
  await expect.poll(() => clock(page)).toBeLessThan(before)
  await button('收题').click()
  await page.getByText('作答结束').waitFor()

  // The vote is still open and the single choice has ended, so turning between the slides must
  // bring back the state of each.
  await addin.goTo(slideNumbers.vote)
  await button('收题').waitFor()
  await addin.goTo(slideNumbers.singleChoice)
  await page.getByText('作答结束').waitFor()
})

it("shows the service's time after a cut socket and after a crash", async ({ inShow, school }) => {
  const { page, lessonId, inviteCode } = inShow
  // PowerPoint tells at once where the show has come to rest. Told after the crash, that would resume it without the button.
  await inShow.dispatch('sendAddinMsg', { op: 'settingschange', slidenavinterval: 0 })
  const problemId = await sendProblem(inShow, slideNumbers.singleChoice, '1 分钟')
  const { phone } = await school.checkIn('赵敏', inviteCode)
  // Cut before the time is extended, so the client may miss the message about it. The problem
  // began with 60 seconds, so a clock above 500 must come from the service.
  await school.control('cut', { lessonId })
  await phone.post('/api/v3/lesson/problem/delay', { problemId, limit: 600 })
  await expect.poll(() => clock(page)).toBeGreaterThan(500)

  // During an outage it goes on, also if another problem was shown meanwhile.
  await school.fail('/wsapp/', { drop: true, times: 4 })
  await school.control('cut', { lessonId })
  await inShow.addin.press('go-to', { to: slideNumbers.vote })
  await inShow.button('发送题目').waitFor()
  await inShow.addin.press('go-to', { to: slideNumbers.singleChoice })
  await inShow.button('作答情况').waitFor()
  expect(await clock(page)).toBeGreaterThan(400)
  // The socket is still down, so the clock above was kept up by the client itself.
  expect(await school.connected(lessonId, 'addin')).toEqual([])

  // The add-in starts the client again.
  const before = await clock(page)
  await inShow.kill()
  await inShow.reattach()
  await inShow.addin.until(state => state.show?.stage === 'ready')
  await inShow.page.locator('.status-column .start').click()
  await inShow.button('作答情况').waitFor()
  await expect.poll(() => clock(inShow.page)).toBeGreaterThan(500)
  // A lower value than before the crash shows that the countdown went on and did not begin again
  // at the full 600.
  expect(await clock(inShow.page)).toBeLessThan(before)
})

it("sends by keys right after a mouse send, from a button on the slide's own pixels", async ({ rig }) => {
  const screen = await rig.screen('1280x1024')
  const client = await rig.inShow()
  const { page, button, addin } = client
  await sendProblem(client, slideNumbers.singleChoice)
  // The slide is 960 by 540, with its submit box at 760, 440.
  const { x, y } = (await button('作答情况').boundingBox())!
  // The slide is scaled by 1280 / 960 to a height of 720 and centred, which leaves (1024 - 720) /
  // 2 = 152 above it. So x is 760 * 4 / 3, about 1013, and y is 440 * 4 / 3 + 152, about 739.
  expect([Math.round(x), Math.round(y)]).toEqual([1013, 739])

  const active = page.locator('.J_order.active')
  async function press(key: string, thenActive: string): Promise<void> {
    await screen.press(key)
    await active.getByText(thenActive).first().waitFor()
  }
  // The page must have lost the focus first, so that the shortcut is proved to work from outside
  // it. Keys pressed before the focus has settled could go to the show.
  async function openMenu(thenActive: string): Promise<void> {
    await page.waitForFunction(() => !document.hasFocus())
    await press('Ctrl+Shift+Alt+F9', thenActive)
    // Until the add-in has answered, its show can take the focus once more.
    await expect.poll(() => stateInPage(client, 'activated')).toBe(false)
    await page.waitForFunction(() => document.hasFocus())
  }

  await addin.goTo(slideNumbers.shortAnswer)
  await useRealFocus(page)
  await openMenu('发送题目')
  await press('Enter', '选择时间')
  await press('Up', '切换作答方式')
  await screen.press('Enter')
  await page.getByText('期末项目').waitFor()
  // Steps down to the last group, which is refused because it has not ended. One step up then
  // reaches a group that can be chosen.
  for (const name of ['课堂讨论', '实验小组', '期末项目']) await press('Down', name)
  await screen.press('Enter')
  await page.getByText('该分组暂未结束，不可选择').waitFor()
  await press('Up', '实验小组')
  await press('Enter', '选择时间')
  await press('Down', '不限时')
  await press('Down', '分钟')
  await screen.press('Enter')
  await button('收题').waitFor()
  // Entry 0 is the problem sent by mouse. The entry below 不限时 was chosen here, which is one
  // minute.
  expect((await bodies(client, 'unlock'))[1]).toMatchObject({
    limit: 60,
    groupId: expect.stringMatching(/^\d+$/),
  })

  // Waits until the sending page has gone, so that the shortcut opens the menu for the problem
  // that is now running.
  await page.locator('.lesson-unlockproblem').waitFor({ state: 'detached' })
  await rig.school.fail('/api/v3/lesson/problem/delay', { code: 500 })
  await openMenu('作答情况')
  await press('Down', '延长答题时间')
  await press('Enter', '选择时间')
  await press('Down', '不限时')
  await press('Enter', '返回')
  await page.getByText('发送失败！').waitFor()
  await screen.press('Enter')
  await expect.poll(client.route).toMatch(/^#\/teacher/)
})
