/*
 * Drives the laser, spotlight and magnifier with a real mouse and keyboard, and checks them by the
 * overlay window's bounds and by captured pixels. One overlay window serves all three tools: it
 * fills the screen while a tool is on and shrinks to a small button or its menu otherwise. The
 * first test works over another program's window, the other two over a running show, where the
 * page's mask and the messages that reach the add-in tell who has control. Bounds and pixels
 * change some time after the input, so they are polled.
 */
import type { Page } from 'playwright-core'
import { clickThere, useTile } from '../support/actions-bar'
import { expect, it } from '../support/fixtures'
import { untilFocused, useRealFocus } from '../support/real-focus'
import { frozen } from '../support/screenshot'
import { dimmed, isNear, otherWindow, showOtherProgram, square } from './other-program'

const whole = [0, 0, 1920, 1080]
/**
 * x, y, width and height. The button ends at 1806 + 84 = 1890 and 1006 + 44 = 1050, which is 30
 * pixels from the right and bottom edges of the screen.
 */
const button = [1806, 1006, 84, 44]
/** The button lets what is below it show through until the pointer is on it. */
const resting = [100, 100, 102]
const boundsOf = (page: Page) => () => page.evaluate('[screenX, screenY, innerWidth, innerHeight]')

it('lights up, points at and enlarges another program’s window, by shortcut and by mouse', async ({
  screen,
  signedIn,
  rig,
}) => {
  // Takes a new screenshot for each attempt, since one picture would never change.
  const sees = (x: number, y: number, color: number[]) =>
    expect.poll(async () => isNear((await screen.screenshot()).pixel(x, y), color)).toBe(true)
  await signedIn.send('toggle-laser-shortcut')
  await showOtherProgram(rig, screen)

  await screen.press('Ctrl+E')
  const overlay = await signedIn.window('#/laser')
  await useRealFocus(overlay)
  const bounds = boundsOf(overlay)
  await overlay.locator('.lesson-laser').waitFor()
  await overlay.getByText('按Esc退出', { exact: true }).waitFor()
  await expect.poll(bounds).toEqual(whole)
  // With the clock stopped the trail stays until it is captured.
  await overlay.evaluate('window.now = Date.now; Date.now = () => 0')
  // A busy machine merges moves, and a trail takes three of them.
  const dragAndLook = () => screen.drag([100, 300], [700, 300]).then(() => screen.screenshot())
  // Each attempt drags again; (500, 300) lies on the way from x = 100 to 700.
  await expect.poll(async () => (await dragAndLook()).color(500, 300)).toBe('#ff2a1a')
  // The assignment yields a function, and `void` keeps that from becoming the result of
  // `evaluate`.
  await overlay.evaluate('void (Date.now = now)')
  await sees(500, 300, otherWindow.color)

  await screen.press('Ctrl+J')
  await overlay.locator('.lesson-spotlight').waitFor()
  await screen.point(960, 540)
  // The light's edge must lie between 140 and 160 pixels from the pointer: x = 820 keeps its
  // colour and x = 800 is darkened. After one turn of the wheel, 155 is inside as well.
  await sees(960 - 140, 540, otherWindow.color)
  await sees(960 - 160, 540, dimmed(otherWindow.color))
  // Playwright turns the wheel at its own mouse position, which the real pointer doesn't set.
  await overlay.mouse.move(960, 540)
  await overlay.mouse.wheel(0, -100)
  await sees(960 - 155, 540, otherWindow.color)

  await screen.press('Ctrl+L')
  await overlay.locator('.lens').waitFor()
  await screen.point(square.x + 20, square.y + 20)
  // The pointer is at the square's centre, 20 pixels from its edge. Yellow 27 pixels out and blue
  // at 34 mean an enlargement between 1.35 and 1.7 times.
  await sees(square.x - 7, square.y + 20, square.color)
  await sees(square.x - 14, square.y + 20, otherWindow.color)

  await screen.press('Ctrl+L')
  await expect.poll(bounds).toEqual(button)
  // The drag moves by (-1306, -606), which takes the button from (1806, 1006) to (500, 400).
  await screen.drag([1814, 1028], [508, 422])
  await expect.poll(bounds).toEqual([500, 400, 84, 44])
  await screen.click(570, 422)
  // The menu grows up and to the left from the button's lower right corner: 404 + 180 = 500 + 84,
  // and 180 + 264 = 400 + 44.
  await expect.poll(bounds).toEqual([404, 180, 180, 264])
  await overlay.getByRole('button', { name: '聚光灯' }).click()
  await expect.poll(bounds).toEqual(whole)
  await overlay.locator('.lesson-spotlight').waitFor()
  await screen.press('Escape')
  // The button returns to its first place, not to where it was dragged.
  await expect.poll(bounds).toEqual(button)

  // Until the smaller window is drawn, a click is lost.
  await overlay.locator('.bar').waitFor()
  await sees(1850, 1012, resting)
  await screen.click(1876, 1028)
  await expect.poll(bounds).toEqual([1710, 786, 180, 264])
  await screen.click(1300, 800) // the main window
  await expect.poll(bounds).toEqual(button)

  await signedIn.button('聚光灯').click()
  await expect.poll(bounds).toEqual(whole)
  await sees(250, 200, dimmed(otherWindow.color))
  await signedIn.button('更多', overlay).click()
  await signedIn.button('关闭浮窗', overlay).click()
  await sees(250, 200, otherWindow.color)
  expect((await signedIn.state())['laster']).toMatchObject({ visible: false, enable: false })
})

it('masks the show but leaves it the keys while a tool is on, closes the magnifier at a new slide, and ends the show from its button', async ({
  screen,
  inShow,
}) => {
  const overlay = await inShow.window('#/laser')
  const mask = inShow.page.locator('.tool-mask')
  await useTile(inShow, '课堂互动', '聚光灯', screen)
  await mask.waitFor()
  await inShow.page.locator('.bar-menu').waitFor({ state: 'detached' })
  // The spotlight is expected to outlast a new slide; the magnifier below is not.
  await inShow.addin.goTo(2)
  await overlay.locator('.lesson-spotlight').waitFor()
  await overlay.keyboard.press('PageDown')
  await expect.poll(() => inShow.addin.received('next')).toHaveLength(1)

  await screen.press('Ctrl+L')
  await overlay.locator('.lens').waitFor()
  await inShow.addin.goTo(3)
  await mask.waitFor({ state: 'detached' })

  await screen.press('Ctrl+E')
  await overlay.locator('.lesson-laser').waitFor()
  // Escape undoes one thing at a time: here the tool, later the open menu, and only with neither
  // of them the show.
  await overlay.keyboard.press('Escape')
  await expect.poll(boundsOf(overlay)).toEqual(button)
  await overlay.locator('.lesson-laser').waitFor({ state: 'detached' })

  // The button has the keyboard once it was clicked.
  await clickThere(inShow.button('更多', overlay), screen)
  await inShow.button('关闭浮窗', overlay).waitFor()
  await untilFocused(overlay)
  await screen.press('Tab')
  await overlay.locator('.menu :focus').waitFor()
  await screen.press('Escape')
  await expect.poll(boundsOf(overlay)).toEqual(button)
  expect(await inShow.addin.received('endshow')).toEqual([])
  // Earlier key presses have already sent `next`, so only the increase counts.
  const turned = async () => (await inShow.addin.received('next')).length
  const before = await turned()
  await screen.press('PageDown')
  await expect.poll(turned).toBe(before + 1)
  await overlay.keyboard.press('Escape')
  await expect.poll(() => inShow.addin.received('endshow')).toHaveLength(1)

  // The phone ends the show.
  await inShow.addin.startShow()
  await screen.press('Ctrl+E')
  // Without this wait, the last check could pass before the laser has opened at all.
  await expect.poll(boundsOf(overlay)).not.toEqual(button)
  await inShow.addin.press('end-show')
  await expect.poll(boundsOf(overlay)).toEqual(button)
})

it('leaves the show to the teacher when a window over it is closed or its page crashes', async ({
  screen,
  inShow,
}) => {
  const masks = inShow.page.locator('.tool-mask')
  const overlay = await inShow.window('#/laser')
  await useTile(inShow, '课堂互动', '聚光灯', screen)
  await masks.waitFor()
  await overlay.close()
  await masks.waitFor({ state: 'detached' })

  await inShow.send('enable-screenshot')
  const shot = await frozen(inShow)
  await masks.waitFor()
  const session = await shot.context().newCDPSession(shot)
  // The crashing page may never answer, so the call isn't awaited and its rejection is dropped.
  session.send('Page.crash').catch(() => {})
  await masks.waitFor({ state: 'detached' })
  await inShow.send('enable-screenshot')
  // A crashed screenshot window must not keep a new one from opening.
  await frozen(inShow)
})
