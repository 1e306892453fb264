/*
 * Takes a teacher's client and students' phones through two jobs of the lesson companion: a study
 * task that the students answer, and a summary with a mind map for the class. In both tests the
 * phones join by the invite code before the companion is opened, and its menu is reached by
 * hovering the logo. Requests are held by collecting their routes in an array, so a button can be
 * pressed again while the first request is pending. Fake clocks pass the waiting times without
 * spending them.
 */
import type { Page, Route } from 'playwright-core'
import { openCompanion } from '../support/companion'
import { expect, it } from '../support/fixtures'
import { cameraArgs } from '../support/media'

it('gives the class a study task, and follows the students until it ends', async ({ rig, school }) => {
  const opened = await rig.fakeProgram('xdg-open')
  const client = await rig.inLesson({ args: await cameraArgs('red') })
  const { page, button, inviteCode } = client
  const first = await rig.phone('王梓涵', { join: inviteCode })
  const second = await rig.phone('韩子谦', { join: inviteCode })
  const logo = await openCompanion(client, school)

  await logo.hover()
  await button('指令任务').click()
  const instruction = await client.window('instruction/index.html')
  const card = instruction.locator('.prompts article').first()
  await instruction.clock.install()
  const calls: Route[] = []
  // The handler stores the route and does not continue it, so the request stays pending until
  // calls[0] is continued below.
  await page.route('**/ai-task/send', route => void calls.push(route))
  await card.hover()
  await button('发布指令', card).dblclick()
  await expect.poll(() => calls).toHaveLength(1)
  // On a slow line the teacher presses again.
  await instruction.clock.runFor(5000)
  await button('发布指令', card).click()
  await calls[0]!.continue()
  const task = instruction.locator('.instruction-task')
  await task.getByText('进行中').waitFor()
  // Counted again once the task is running, because the earlier poll could succeed before a second
  // request from the double click had arrived.
  expect(calls).toHaveLength(1)

  const sent = await client.requests('/api/v3/lesson/ai-task/send')
  expect(sent.map(({ body }) => body)).toEqual([
    expect.objectContaining({ taskName: '知识讲解', hasEndBtn: 0, limit: -1 }),
  ])
  async function ask(phone: Page, question: string) {
    const form = phone.locator('form', { hasText: '知识讲解' })
    await form.locator('textarea').fill(question)
    await button('发送', form).click()
    await form.locator('.mine').getByText(question).waitFor()
  }

  await ask(first, '什么是动量？')
  // Two students have joined, but one has asked, so the count is 1.
  await task.getByText('已启动: 1人').waitFor()
  await task.click().catch(() => {}) // its window may close before the click has returned
  const students = page.locator('.student')
  await students.getByText('王梓涵').waitFor()
  await page.locator('.stu-record .user').getByText('什么是动量？').waitFor()

  // What students write now arrives by the lesson's socket.
  await ask(first, '请看[资料](https://localhost/momentum)')
  await page.locator('.stu-record .system').getByRole('link', { name: '资料' }).first().click()
  await expect.poll(opened).toEqual(['https://localhost/momentum'])
  await ask(second, '动量是矢量吗？')
  await students.getByText('韩子谦').click()
  await page.locator('.stu-record .user').getByText('动量是矢量吗？').waitFor()

  await button('结束任务').click()
  await page.getByText('累计用时').waitFor()
  await button('结束任务').waitFor({ state: 'detached' })
  await first.getByText('知识讲解').waitFor({ state: 'detached' })
})

/**
 * The last sentence up to its comma is also the name of a mind map node that the test waits for.
 */
const said = [
  '动量守恒的条件是，系统所受的合外力为零。',
  '动量是质量和速度的乘积。',
  '碰撞分为弹性碰撞，非弹性碰撞。',
  '弹性碰撞中，动能也守恒。',
]

it('sums up a lesson after ten minutes, and sends the class the whole mind map', async ({ rig, school }) => {
  const client = await rig.inLesson({ args: await cameraArgs('red') })
  const { page, button, inviteCode } = client
  const phone = await rig.phone('王梓涵', { join: inviteCode })
  // Opened later, it would have no clock.
  await client.window('#/laser')
  await page.clock.install()
  const logo = await openCompanion(client, school)
  for (const text of said) await school.control('speech/say', { text, pace: 1 })
  const sentences = async () => {
    const { tasks } = await school.console.get('/_control/speech')
    return Object.values((tasks as { sentences: object }[])[0]!.sentences)
  }
  // The clock moves on only after all four sentences have arrived, so none is missing from the
  // summary.
  await expect.poll(sentences).toHaveLength(said.length)

  /** The figure has moved to the edge meanwhile. */
  async function openMenu() {
    await page.locator('.lecture-assistant-standby-mode').hover()
    await logo.hover()
  }
  const summarise = page.locator('.lecture-assistant-menus .entry').last()
  const stops = () => client.requests('/api/v3/ai-lesson-companion/stop-task')
  // 570 seconds are nine and a half minutes, too short for a summary: the press must show the tip
  // and stop nothing. The 30 seconds added later make exactly ten minutes.
  await page.clock.runFor(570_000)
  await openMenu()
  await summarise.click()
  expect(await summarise.getAttribute('data-tip')).toBe('授课时间过短，无法生成课堂总结')
  expect(await stops()).toHaveLength(0)
  await page.clock.runFor(30_000)
  await summarise.click()
  await summarise.getByText('生成中').waitFor()
  await expect.poll(stops).toHaveLength(1)

  const tip = page.locator('.summary-tip')
  await expect
    .poll(async () => {
      // Each try moves the page's clock five seconds on before it looks, so waits that the page
      // times itself pass quickly.
      await page.clock.runFor(5000)
      return tip.isVisible()
    })
    .toBe(true)
  await button('查看', tip).click()

  const nodes = page.locator('.mindmap .node')
  // The match is exact because 碰撞 is also part of 弹性碰撞中.
  const node = (name: string) => nodes.filter({ has: page.getByText(name, { exact: true }) })
  await node('弹性碰撞中').waitFor()
  const count = await nodes.count()
  const map = page.locator('.mindmap .map')
  // Folding and unfolding a branch must leave this transform as it is, while the wheel further
  // down must change it.
  const fitted = await map.getAttribute('transform')
  await node('碰撞').hover()
  await node('碰撞').locator('.toggle').click()
  await node('弹性碰撞中').waitFor({ state: 'detached' })
  await node('碰撞').locator('.toggle').getByText('2').click()
  await expect.poll(() => nodes.count()).toBe(count)
  expect(await map.getAttribute('transform')).toBe(fitted)

  // The class gets the whole map, whatever part of it is visible.
  await nodes.first().hover()
  await page.mouse.wheel(0, -600)
  await expect.poll(() => map.getAttribute('transform')).not.toBe(fitted)
  // On a slow line the teacher presses again.
  const uploads: Route[] = []
  await page.route('**/oss_sts_token/**', route => void uploads.push(route))
  const sharing = page.getByText('分享中')
  await button('发送到全班').click()
  await expect.poll(() => uploads).toHaveLength(1)
  // Five seconds clear the notice though the upload is still held. The second press brings the
  // notice back, but must not start another upload.
  await page.clock.runFor(5000)
  await sharing.waitFor({ state: 'detached' })
  await button('发送到全班').click()
  await sharing.waitFor()
  await uploads[0]!.continue()
  await page.getByText('发送成功').waitFor()
  // getBBox measures the map without its own transform, so the zoom does not change this shape.
  const shape = await map.evaluate((element: SVGGElement) => {
    const { width, height } = element.getBBox()
    return width / height
  })
  const picture = phone.locator('.shared-picture img')
  const sentShape = () =>
    picture.evaluate(({ naturalWidth, naturalHeight }: HTMLImageElement) => naturalWidth / naturalHeight)
  // With 0 digits the ratio may be off by less than 0.5. Until the picture has loaded, its sizes
  // are 0 and the quotient is NaN, which keeps the poll going.
  await expect.poll(async () => (await sentShape()) / shape).toBeCloseTo(1, 0)
  expect(uploads).toHaveLength(1)
})
