/*
 * Follows the teaching companion, which has a window of its own and a float layer on the lesson's
 * page, through typed, spoken and screenshot questions. Speech is played by the service through
 * `speech/say`, and answers are awaited in the window or on the float layer, depending on where
 * they belong. Folding hides the window but keeps its page running, so the tests tell a folded
 * companion from a closed one. The slide show tests use the real screen, mouse and keyboard,
 * because the question there is which window gets the input.
 */
import type { Page } from 'playwright-core'
import { centreOf, clickThere, pressBar, useTile } from '../support/actions-bar'
import type { ClientUnderTest } from '../support/client'
import { openCompanion } from '../support/companion'
import { expect, it } from '../support/fixtures'
import { cameraArgs } from '../support/media'
import { untilFocused, useRealFocus } from '../support/real-focus'
import { frozen } from '../support/screenshot'
import { waitFor } from '../support/waiting'

/**
 * A folded window may be shrunk to a few pixels or hidden altogether, and both count. The check
 * runs inside the companion, so it throws if the window has been closed.
 */
const isFolded = (companion: Page) => companion.evaluate(() => innerWidth < 10 || document.hidden)

/** Opens the companion's window from the float layer. */
async function unfold(client: ClientUnderTest): Promise<Page> {
  // The window is there before it is unfolded, so it can be fetched first. The hover must come
  // before the click, since it opens the menu with the chat entry.
  const companion = await client.window('lecture-assistant')
  await client.page.getByText('老师，请试麦').waitFor()
  await client.page.locator('.lecture-float-layer .logo').hover()
  await client.page.getByText('AI 对话').click()
  return companion
}

it('starts with the lesson, and answers written questions, quick commands and spoken ones', async ({
  rig,
  school,
}) => {
  await school.control('ai/pace', { length: 60, delay: 100 })
  const client = await rig.signedIn({ as: '陈志远', args: await cameraArgs('red') })
  const { page, button } = client
  await button('开启授课').click()
  const form = page.locator('form')
  await form.getByRole('switch').click()
  await form.locator('.chip').click()
  // Escape leads back to the button, which Enter presses again.
  for (const key of ['ArrowDown', 'Escape', 'Enter']) await page.keyboard.press(key)
  await form.getByRole('menuitemradio', { name: '授课助手' }).click()
  await button('开启授课', form).click()

  const companion = await unfold(client)
  const agent = companion.locator('.chip')
  await agent.getByText('授课助手').waitFor()
  await companion.getByRole('button', { name: '请输入你的问题' }).click()
  const field = companion.getByPlaceholder('请输入你的问题')
  // The text is filled in but not sent. Enter sends it further below, after the field has been
  // removed and brought back.
  await field.fill('什么是动量守恒')
  // The text waits while the teacher tries the microphone.
  const mode = companion.locator('.panel .mode')
  await mode.click()
  await field.waitFor({ state: 'detached' })
  await companion.locator('.speech-input').waitFor()
  // Each try clicks the switch once and then looks for the field. A try that misses is followed by
  // another click, so the loop ends only when text mode is showing.
  await expect
    .poll(async () => {
      await mode.click()
      return field.isVisible()
    })
    .toBe(true)
  await field.press('Enter')
  await button('停止生成', companion).waitFor()
  // The service lists what it was asked to read aloud. The pieces are joined before the search,
  // because a word may be split between two of them.
  const readAloud = async () => (await school.console.get('/_control/speech'))['readAloud'] as string[]
  await expect.poll(async () => (await readAloud()).join('')).toContain('动量守恒')
  await button('换一换', companion).waitFor()

  // Another agent has a name, a conversation and commands of its own.
  await button('指令', companion).click()
  const instruction = await client.window('instruction/index.html')
  await instruction.getByText('总结要点').waitFor()
  await agent.click()
  // The commands window is left open during the change of agent, so it must swap its list by
  // itself: the old command goes and the first button belongs to the new agent.
  await companion.getByRole('menuitemradio', { name: '大学物理助教' }).click()
  await companion.getByText('小理').waitFor()
  await companion.getByText('什么是动量守恒').waitFor({ state: 'detached' })
  await instruction.getByText('总结要点').waitFor({ state: 'detached' })
  // A click on a command puts it into the companion's input. It is sent only by the button there.
  await instruction.locator('.prompts button').first().click()
  await companion.locator('.command').waitFor()
  await button('发送', companion).click()
  await button('换一换', companion).waitFor()

  await button('我在听，请说话', companion).click()
  await school.control('speech/say', { text: '碰撞时动能去了哪里' })
  // Recognised speech first appears in the input and becomes a message when it is sent.
  await companion.locator('.speech-input').getByText('碰撞时动能去了哪里').waitFor()
  await button('发送', companion).click()
  await companion.locator('.msg.user').getByText('碰撞时动能去了哪里').waitFor()
  await companion.locator('.msg.system').last().getByText('动能').first().waitFor()
})

it('answers while it is folded or covered, and about screenshots; it closes with the lesson', async ({
  screen,
  rig,
  school,
}) => {
  await school.control('ai/pace', { length: 60, delay: 100 })
  const client = await rig.inLesson({ args: await cameraArgs('red') })
  const { page, button } = client
  // The companion is not part of this lesson from the start, so the tile has to open it before
  // `unfold` can find its window.
  await useTile(client, '课堂互动', 'AIVesko')
  const companion = await unfold(client)
  await waitFor(async () => !(await isFolded(companion)), 'an unfolded companion')
  await companion.locator('.fold').click()
  await waitFor(() => isFolded(companion), 'a folded companion')

  // Folding must leave exactly one listening task: none would make the companion deaf, and a
  // second would hear everything twice.
  await expect.poll(async () => (await school.console.get('/_control/speech'))['tasks']).toHaveLength(1)
  // The wake-up words come first, and the question is spoken only after the companion says that it
  // listens. The reply shows on the lesson's page, as the window is folded.
  await school.control('speech/say', { text: '你好Vesko' })
  await page.getByText('我在听，请说话').waitFor()
  await school.control('speech/say', { text: '动量守恒的条件是什么呢' })
  await page.locator('.speech-text-msg.reply').getByText('动量').first().waitFor()

  // The companion is closed between the capture and the question.
  await screen.press('Ctrl+Alt+A')
  const shot = await frozen(client)
  await screen.drag([400, 300], [900, 700])
  await button('知识讲解', shot).waitFor()
  await client.send('close-lecture-assistant')
  // The old window must be gone before the button is pressed, or `client.window` below could find
  // it instead of the new one.
  await waitFor(() => companion.isClosed(), 'the companion to close')
  await button('知识讲解', shot).click()
  const opened = await client.window('lecture-assistant')
  await opened.locator('.msg.user img').waitFor()
  await button('换一换', opened).last().waitFor()
  // A window opened by a question must show its answer, so it comes up unfolded.
  expect(await isFolded(opened)).toBe(false)

  // The study tasks take the companion's place, and the companion takes it back.
  await button('指令', opened).click()
  await client.window('#/instruction')
  await client.send('open-instruction-task', { router: 'instruction-task' })
  const tasks = await client.window('#/instruction-task')
  // The companion is folded and not closed here, which is why the same `opened` page can be used
  // again after the tasks close.
  await waitFor(() => isFolded(opened), 'a folded companion')
  await client.send('open-lecture-assistant', undefined)
  await waitFor(() => tasks.isClosed(), 'the study tasks to close')

  // Alt+F4 does not end the listening.
  await opened.evaluate(() => window.close())
  // The page still answers after `window.close()`, so the close was turned into a fold.
  await waitFor(() => isFolded(opened), 'a folded companion')
  await client.send('open-lecture-assistant', undefined)

  await button('指令', opened).click()
  const instruction = await client.window('#/instruction')
  await pressBar(client, '结束授课')
  await button('结束授课', page.locator('dialog')).click()
  // Ending the lesson has to close both windows, the commands as well as the companion.
  await waitFor(() => opened.isClosed() && instruction.isClosed(), 'both windows to close')
})

it('takes what is typed once it is open, while a remote still turns the slides', async ({ rig }) => {
  const screen = await rig.screen('1366x768')
  const client = await rig.inShow()
  const { page, addin } = client
  await useTile(client, '课堂互动', 'AIVesko', screen)
  const companion = await client.window('lecture-assistant')
  await page.getByText('老师，请试麦').waitFor()
  // The system's pointer is moved here instead of Playwright's mouse, so the windows get the focus
  // as they would from a teacher's hand.
  await screen.point(...(await centreOf(page.locator('.lecture-float-layer .logo'))))
  await clickThere(page.getByText('AI 对话'), screen)
  await untilFocused(companion)
  const slide = async () => (await addin.state()).slide
  const before = await slide()
  // The companion has the keyboard now, yet PageDown, a key that remotes send, must still turn the
  // slide.
  await screen.press('PageDown')
  await expect.poll(slide).toBe(before + 1)

  // In a slide show these keys can turn slides or blank the screen. Here they must end up as text,
  // although the field was never clicked, and the slide must stay where it is.
  for (const key of ['n', 'Space', 'b']) await screen.press(key)
  const field = companion.getByPlaceholder('请输入你的问题')
  await expect.poll(() => field.inputValue()).toBe('n b')
  expect(await slide()).toBe(before + 1)
})

it('closes its answer by Escape and its window by a double click, and leaves the slide show alone', async ({
  rig,
  school,
}) => {
  const screen = await rig.screen('1366x768')
  const client = await rig.inShow({ args: await cameraArgs('red') })
  const { page, addin } = client
  await openCompanion(client, school, screen)
  await school.control('speech/say', { text: '你好Vesko' })
  await page.getByText('我在听，请说话').waitFor()
  await school.control('speech/say', { text: '动量守恒的条件是什么呢' })
  const answer = page.locator('.speech-chat-timeline')
  await answer.waitFor()
  // Escape closes the spoken answer on the float layer. The state read further below shows the
  // show still running.
  await screen.press('Escape')
  await answer.waitFor({ state: 'detached' })

  await client.send('open-lecture-assistant', { fold: false })
  const companion = await client.window('lecture-assistant')
  const hide = client.button('隐藏', companion)
  await hide.waitFor()
  // The box is measured from the window's corner, while `screen.click` needs a point on the
  // screen, so the window's position is added. A window at 100 with a button at 20 that is 40 wide
  // gives 100 + 20 + 20 = 140.
  const { x, y, width, height } = (await hide.boundingBox())!
  const [left, top] = await companion.evaluate(() => [screenX, screenY] as const)
  const middle = [left + x + width / 2, top + y + height / 2] as const
  await screen.click(...middle)
  // The first click may already hide the window, and then this one lands on the slide show below
  // it.
  await screen.click(...middle)
  await expect.poll(() => isFolded(companion)).toBe(true)
  // A stray click needs time to take effect. Checked at once, the slide would still be 1 even if
  // the show had received it.
  await page.waitForTimeout(600)
  expect(await addin.state()).toMatchObject({ slide: 1, show: { stage: 'running' } })
  // The same point now turns the slide, which proves that it lies over the show and that the check
  // before was a real one.
  await screen.click(...middle)
  await addin.until(({ slide }) => slide === 2)

  await client.send('open-lecture-assistant', { fold: false })
  await hide.waitFor()
  // The keyboard goes from the companion to the show.
  await useRealFocus(page)
  await screen.click(left + 200, top + 300)
  // The click on the show moves one build step on and takes the keyboard from the companion.
  await screen.click(200, 300)
  await addin.until(({ step }) => step === 1)
  // Escape has to fold the companion although the show has the keyboard, and the show must not end
  // by it.
  await screen.press('Escape')
  await expect.poll(() => isFolded(companion)).toBe(true)
  expect(await addin.state()).toMatchObject({ show: { stage: 'running' } })
})
