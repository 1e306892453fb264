/*
 * Tests the companion's logo, menu, speech bubble and spoken answers, which float over the
 * lesson's page. Positions are measured in the page and compared, since these parts must stay
 * inside the window and off the bar and buttons beneath. `dispatchInPage` brings about states of
 * the page directly, and `stateInPage` reads them back. The service's record of requests and
 * speech tasks shows whether the companion is merely hidden or has really stopped listening.
 */
import type { Page } from 'playwright-core'
import { useTile } from '../support/actions-bar'
import { openCompanion } from '../support/companion'
import { crash } from '../support/crash'
import { openLibrary, showDeck } from '../support/decks'
import { expect, it } from '../support/fixtures'
import { cameraArgs } from '../support/media'
import { dispatchInPage, stateInPage } from '../support/page-store'
import { showPdf } from '../support/slides'

const service = '/api/v3/ai-lesson-companion'

/**
 * Playwright's mouse would also hover, so the touch is sent through the DevTools protocol. The end
 * of a touch has an empty list of points, because no finger is left on the screen.
 */
async function tap(page: Page, x: number, y: number): Promise<void> {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x, y }] })
  await devtools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  await devtools.detach()
}

it('is dragged, hidden, called back and closed', async ({ rig, school }) => {
  const client = await rig.inLesson({ args: await cameraArgs('red') })
  const { page, button } = client
  const logo = await openCompanion(client, school)

  // The menu opens towards the middle of the window.
  const menu = page.locator('.lecture-assistant-menus .panel')
  const { width, height } = await page.evaluate(() => ({ width: innerWidth, height: innerHeight }))
  const wordsBox = async () => (await page.locator('.guidance-bubble').boundingBox())!
  async function spaceAboveBar(): Promise<number> {
    const words = await wordsBox()
    // The distance from the bubble's lower edge to the bar's upper edge. With a bubble at 400 that
    // is 60 high and a bar at 500 it is 40, and a negative result means that they overlap.
    return (await page.locator('.bar-frame .card').boundingBox())!.y - words.y - words.height
  }
  // Takes shares of the window's size, not pixels, so 0.5 is the middle at any size.
  async function dragTo(x: number, y: number): Promise<void> {
    await logo.hover()
    await page.mouse.down()
    await page.mouse.move(x * width, y * height, { steps: 3 })
    await page.mouse.up()
  }
  // A side panel that closes takes it along, but not out of the window.
  await dispatchInPage(client, 'setVisibleMembers', true)
  await page.locator('.lesson-members').waitFor()
  await dragTo(0.99, 0.5)
  await dispatchInPage(client, 'setVisibleMembers', false)
  await page.locator('.lesson-members').waitFor({ state: 'detached' })
  // The logo was dropped at the right edge while the panel was open. Once the panel has gone, its
  // left side must rest 40 px from the window's edge.
  await expect.poll(async () => (await logo.boundingBox())!.x).toBe(width - 40)

  // One place in each quarter of the window, then two at the very bottom, where logo, menu and
  // bubble come closest to the bar.
  for (const [x, y] of [
    [0.2, 0.25],
    [0.8, 0.25],
    [0.2, 0.75],
    [0.8, 0.75],
    [0.2, 0.99],
    [0.4, 0.99],
  ] as const) {
    await dragTo(x, y)
    await menu.waitFor()
    const box = (await menu.boundingBox())!
    expect(box.x).toBeGreaterThanOrEqual(0)
    expect(box.x + box.width).toBeLessThanOrEqual(width)
    expect(box.y).toBeGreaterThanOrEqual(0)
    expect(box.y + box.height).toBeLessThanOrEqual(height)
    // In the upper half the menu must begin below the point of the drop, in the lower half above
    // it. At y = 0.25 both sides are true, at 0.75 both are false.
    expect(box.y > y * height).toBe(y < 0.5)
    const words = await wordsBox()
    // The bubble must lie wholly to the right or wholly to the left of the menu.
    expect(words.x > box.x + box.width || words.x + words.width < box.x).toBe(true)
    expect(await spaceAboveBar()).toBeGreaterThan(0)
  }
  // A stopped recording adds a button to continue it, and the bubble has to keep clear of the bar
  // then too.
  await dispatchInPage(client, 'setHasRecordingStopped', true)
  await button('继续录制').waitFor()
  expect(await spaceAboveBar()).toBeGreaterThan(0)
  await dispatchInPage(client, 'setHasRecordingStopped', false)

  // A finger does not hover.
  await page.mouse.move(0.5 * width, 0.5 * height)
  await menu.waitFor({ state: 'detached' })
  // The tap goes 20 px into the logo from its corner. The mouse was moved away before, so only the
  // touch can open the menu.
  const { x, y } = (await logo.boundingBox())!
  await tap(page, x + 20, y + 20)
  await menu.waitFor()
  await tap(page, 0.5 * width, 0.5 * height)
  await menu.waitFor({ state: 'detached' })

  await logo.hover({ position: { x: 20, y: -6 } }) // the head is above the logo
  await menu.waitFor()
  await page.keyboard.press('Escape')
  await menu.waitFor({ state: 'detached' })
  await page.mouse.move(0.5 * width, 0.5 * height)

  await logo.hover()
  await button('隐藏', menu).click()
  // Hiding leaves the logo in the page, which is why the state is `hidden` here and `detached`
  // after closing.
  await logo.waitFor({ state: 'hidden' })
  await useTile(client, '课堂互动', 'AIVesko')

  await logo.hover()
  await button('关闭', menu).click()
  await button('关闭', page.locator('.lecture-float-confirm')).click()
  await logo.waitFor({ state: 'detached' })
  // Exactly one stop, although the companion was also hidden before: hiding alone does not end the
  // listening.
  await expect.poll(() => client.requests(`${service}/stop-task`)).toHaveLength(1)

  // A hidden one would listen on where the computer is opened again.
  await openCompanion(client, school)
  await logo.hover()
  await button('隐藏', menu).click()
  await logo.waitFor({ state: 'hidden' })
  // The signal takes the place of the computer going to sleep, as the message that follows shows.
  client.launched.process.kill('SIGUSR2')
  await page.getByText('电脑休眠后AIVesko已关闭').waitFor()
  await button('我知道了').click()
  await expect.poll(() => client.requests(`${service}/stop-task`)).toHaveLength(2)
  const speech = await school.console.get('/_control/speech')
  // There were two tasks, one for each opening, and neither may keep a connection.
  expect(speech['tasks']).toMatchObject([{ sockets: 0 }, { sockets: 0 }])
  const permissions = (await client.requests(`${service}/update-config`)).map(({ body }) => body)
  // Permission is given at each opening and withdrawn at each closing, whether by the button or by
  // sleep. Hiding and calling back add no entry.
  expect(permissions).toEqual([1, 0, 1, 0].map(lessonCompanionPermission => ({ lessonCompanionPermission })))
})

it('makes room for a question’s button, but not once a page or the waiting room hides it', async ({
  rig,
  school,
}) => {
  const client = await rig.inLesson({ args: await cameraArgs('red') })
  await openLibrary(client)
  await showDeck(client, '机械振动与简谐运动')
  await school.push(client.lessonId, { op: 'navtoslide', to: 7 })
  await client.button('发送题目').waitFor()
  await openCompanion(client, school)
  // Smaller values are higher on the page, so a greater top means that the bubble has come down.
  const top = async () => (await client.page.locator('.guidance-bubble').boundingBox())!.y
  const aboveButton = await top()
  // The page covers the question's button, so the bubble no longer has to stay above it. After the
  // page closes, it must return to exactly the same height.
  await client.open('/danmus')
  await expect.poll(top).toBeGreaterThan(aboveButton)
  await client.button('关闭', client.page.locator('.screen-page')).click()
  await expect.poll(top).toBe(aboveButton)

  await dispatchInPage(client, 'setQRFullScreen', true)
  const space = () =>
    client.page.evaluate(() => {
      // The order matters: the first box is the start button, the second the bubble, and the
      // result is the gap between them.
      const [start, words] = ['.status-column .start', '.guidance-bubble'].map(name =>
        document.querySelector(name)!.getBoundingClientRect(),
      )
      return words!.top - start!.bottom
    })
  await expect.poll(space).toBeGreaterThan(0)
  // With two buttons in a later step they are 80 px higher.
  await client.page.setViewportSize({ width: 960, height: 540 })
  await expect.poll(space).toBeGreaterThan(80)
})

it('lets Escape close its chat and its tasks before it ends the show', async ({ rig, school }) => {
  const client = await rig.inLesson({ args: await cameraArgs('red') })
  const { page } = client
  await showPdf(client)
  const logo = await openCompanion(client, school)
  const chat = await client.window('/lecture-assistant/')
  // The chat's window exists even when folded, so its content is checked and not the window.
  const isUnfolded = () => chat.locator('.unfolded').isVisible()
  await logo.hover()
  await page.getByText('AI 对话').click()
  await expect.poll(isUnfolded).toBe(true)
  // The key is pressed on the lesson's page, not in the chat, so the page has to pass it on to
  // what is open above the show.
  await page.keyboard.press('Escape')
  await expect.poll(isUnfolded).toBe(false)

  await logo.hover()
  await page.getByText('指令任务').click()
  const tasks = await client.window('/instruction/')
  await tasks.getByText('总结要点').waitFor()
  // Waiting for the close starts together with the key press. Started afterwards, it could miss a
  // window that closes at once.
  await Promise.all([tasks.waitForEvent('close'), page.keyboard.press('Escape')])
  // The Escape that closed the tasks must not have ended the show as well. Only the next one may.
  expect(await stateInPage(client, 'fullscreen')).toBe(true)
  await page.keyboard.press('Escape')
  await expect.poll(() => stateInPage(client, 'fullscreen')).toBe(false)
})

it('obeys what the teacher says, and marks the words of its spoken answer', async ({ rig, school }) => {
  const client = await rig.inLesson({ args: await cameraArgs('red') })
  const { page } = client
  await showPdf(client)
  const logo = await openCompanion(client, school)
  const say = (text: string) => school.control('speech/say', { text })
  const slide = async () => ((await client.state())['lesson'] as { si: number }).si

  await expect.poll(slide).toBe(1)
  // Only a whole sentence is a command.
  await say('下一页的图先不看')
  // If the sentence before had counted as a command, this one would lead to slide 3. The number is
  // checked again after the next command, in case the first one took effect late.
  await say('好，下一页')
  await expect.poll(slide).toBe(2)
  await say('你好Vesko')
  await page.getByText('我在听，请说话').waitFor()
  await say('打开弹幕')
  await expect.poll(() => stateInPage(client, 'danmuStatus')).toBe(true)
  expect(await slide()).toBe(2)

  // The companion is woken before the roll call is opened, but the command that closes it is
  // spoken without waking it again.
  await say('你好Vesko')
  await say('打开随机点名')
  await page.locator('.rollcall').waitFor()
  await say('关闭点名')
  await page.locator('.rollcall').waitFor({ state: 'detached' })

  // The delay of one second keeps the companion thinking long enough for its words to be seen.
  await school.fail(`${service}/intent-recognize`, { times: 1, delayMs: 1000 })
  await say('你好Vesko')
  await say('动量守恒的条件是什么呢')
  await page.getByText('让我想一下').waitFor()
  await page.locator('.speech-text-msg.reply .highlight').first().waitFor()

  // The whole answer can be reached, wherever the logo is.
  const answer = page.locator('.speech-chat-timeline')
  // The picture belongs to the answer's height, so the answer is measured only once it is there.
  await answer.locator('img').waitFor({ state: 'attached' })
  const { width, height } = await page.evaluate(() => ({ width: innerWidth, height: innerHeight }))
  // Just above and just below the middle, where the answer has to change the side on which it
  // opens.
  for (const y of [0.45, 0.55]) {
    await logo.hover()
    await page.mouse.down()
    await page.mouse.move(0.55 * width, y * height, { steps: 3 })
    await page.mouse.up()
    await answer.hover()
    await page.waitForTimeout(500) // it grows
    const box = (await answer.boundingBox())!
    expect(box.y).toBeGreaterThanOrEqual(0)
    expect(box.y + box.height).toBeLessThanOrEqual(height)
  }

  // A crashed companion does not look awake for ever.
  await say('你好Vesko')
  await page.getByText('我在听，请说话').waitFor()
  await crash(await client.window('/lecture-assistant/'))
  await page.getByText('老师，请试麦').waitFor()
  // The invitation to speak is back, and the sign of being awake must be gone with the crashed
  // window.
  expect(await page.locator('.wake-up-logo').count()).toBe(0)
})
