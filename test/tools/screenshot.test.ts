/*
 * Drives the screenshot tool from the shortcut or a tile to its result: a display is frozen, a
 * part of it selected and marked, and the picture sent to a phone or a companion window. `drag`
 * and `drawLine` supply the input, `cropOf` reads the selection, and `received` brings back the
 * phone's pixels, so that positions in the picture can be compared with positions on the screen.
 * The tests wait for `frozen` before they drag on the tool's own pages, because a selection needs
 * the frozen picture beneath it.
 */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page, Route } from 'playwright-core'
import { useTile } from '../support/actions-bar'
import { expect, it } from '../support/fixtures'
import { untilFocused, useRealFocus } from '../support/real-focus'
import { ended, frozen } from '../support/screenshot'
import { showPdf } from '../support/slides'
import { dimmed, isNear, otherWindow, showOtherProgram, square } from './other-program'

type Point = [x: number, y: number]

const sharePath = '/api/v3/lesson/share/screenshot'
const red = [255, 63, 0]

/**
 * Gives the selection in CSS pixels relative to the page, or null while the element is not
 * visible.
 */
const cropOf = (page: Page) => page.locator('.screenshot-crop').boundingBox()

/** Slowly enough not to count as a click, which selects the whole display. */
async function drag({ mouse }: Page, from: Point, to: Point): Promise<void> {
  await mouse.move(...from)
  await mouse.down()
  await sleep(160)
  // Three intermediate moves make a real drag: from (700, 500) to (400, 300) the pointer passes
  // near (600, 433) and (500, 367).
  await mouse.move(...to, { steps: 3 })
  await mouse.up()
}

/** A horizontal line of 200 px, drawn with a stylus. */
async function drawLine(page: Page, [x, y]: Point, force: number): Promise<void> {
  // Playwright's own mouse knows neither a pen nor pressure, so the events go through the DevTools
  // protocol.
  const session = await page.context().newCDPSession(page)
  const pen = { y, force, pointerType: 'pen', button: 'left', buttons: 1 } as const
  await session.send('Input.dispatchMouseEvent', { ...pen, type: 'mousePressed', x, clickCount: 1 })
  // Ten moves of 20 px each; the last one ends at x + 200, where the pen is then lifted.
  for (let step = 20; step <= 200; step += 20) {
    await session.send('Input.dispatchMouseEvent', { ...pen, type: 'mouseMoved', x: x + step })
  }
  await session.send('Input.dispatchMouseEvent', { ...pen, type: 'mouseReleased', x: x + 200, buttons: 0 })
}

/** The newest picture on the phone, as it downloaded it. */
async function received(phone: Page) {
  const picture = phone.locator('.shared-picture img').first()
  // The pixels cross from the page to the test as one comma-separated string, which is split into
  // numbers again below.
  const { width, height, data } = await picture.evaluate(async (image: HTMLImageElement) => {
    await image.decode()
    const { naturalWidth: width, naturalHeight: height } = image
    const context = new OffscreenCanvas(width, height).getContext('2d')!
    context.drawImage(image, 0, 0)
    return { width, height, data: context.getImageData(0, 0, width, height).data.join() }
  })
  const bytes = data.split(',').map(Number)
  // Four bytes make a pixel, and the slice drops the fourth, alpha. In a picture 400 wide, pixel
  // (100, 30) starts at (30 * 400 + 100) * 4 = 48400.
  const pixel = (x: number, y: number) => bytes.slice((y * width + x) * 4, (y * width + x) * 4 + 3)
  return { width, height, pixel }
}

it('freezes another program, and the phone gets the crop with its marks, also after failures', async ({
  screen,
  inLesson,
  rig,
  school,
}) => {
  const phone = await rig.phone('Priya Nair', { join: inLesson.inviteCode })
  await showOtherProgram(rig, screen)
  await screen.press('Ctrl+Alt+A')
  const shot = await frozen(inLesson)
  await screen.point(620, 420)
  await shot.getByText('坐标: (620,420)').waitFor()

  // Dragging up and to the left must work as well. This selects x 400 to 700 and y 300 to 500.
  await drag(shot, [700, 500], [400, 300])
  // Starts inside the selection and so moves it by (50, 20), to x 450 to 750 and y 320 to 520.
  await drag(shot, [500, 400], [550, 420])
  // Takes hold of the lower right corner, near (750, 520), and pulls it by (100, 50). The size
  // grows from 300 by 200 to 400 by 250, while the origin stays.
  await drag(shot, [751, 521], [851, 571])
  expect(await cropOf(shot)).toEqual({ x: 450, y: 320, width: 400, height: 250 })
  await shot.getByText('400 * 250').waitFor()
  await expect
    .poll(async () => {
      // The real screen is read here, not the page: x 250 lies left of the selection and is
      // dimmed, (500, 500) lies inside and keeps its colour.
      const { pixel } = await screen.screenshot()
      return [isNear(pixel(250, 700), dimmed(otherWindow.color)), isNear(pixel(500, 500), otherWindow.color)]
    })
    .toEqual([true, true])

  await inLesson.button('画笔', shot).click()
  await inLesson.button('8 px', shot).click()
  await drawLine(shot, [470, 350], 1)
  await drawLine(shot, [470, 380], 0.25)
  // This third line is the one that the undo below takes away again.
  await drawLine(shot, [470, 540], 1)
  await inLesson.button('撤回', shot).click()

  const send = inLesson.button('发送全班', shot)
  const failures = [
    { path: '/*', host: 'upload.lumora.example', status: 403 },
    { path: sharePath, status: 500 },
    { path: sharePath, code: 10001 },
  ]
  for (const failure of failures) {
    // Each failure applies to one request only, so every round meets its own: a refused upload, a
    // failing share request, and an error code in place of an error status.
    await school.control('fail', { times: 1, ...failure })
    await send.click()
    await shot.getByRole('alert').getByText('发送失败').waitFor()
    // The old alert must be gone, or the next round would find it and pass without a failure of
    // its own.
    await shot.getByRole('alert').waitFor({ state: 'detached' })
  }
  const shares: Route[] = []
  // Holds the share requests back without an answer, so the test decides when each one goes on.
  await shot.route(`**${sharePath}`, route => void shares.push(route))
  // With the page's clock under control, `runFor` fires five seconds' worth of timers without
  // waiting for them.
  await shot.clock.install()
  await send.dblclick()
  await expect.poll(() => shares).toHaveLength(1)
  // On a slow line the teacher presses again.
  await shot.clock.runFor(5000)
  await send.click()
  await shot.clock.runFor(5000)
  expect(shares).toHaveLength(1)
  // A further mark makes it a different picture, which may be sent although the first is still on
  // its way.
  await drawLine(shot, [470, 450], 1)
  await send.click()
  await expect.poll(() => shares).toHaveLength(2)
  // Released one after the other, so that the picture with the extra line is the newest on the
  // phone.
  await shares[0]!.continue()
  await phone.locator('.shared-picture').waitFor()
  await shares[1]!.continue()
  await shot.getByText('发送成功').waitFor()
  await expect.poll(() => phone.locator('.shared-picture').count()).toBe(2)

  const { width, height, pixel } = await received(phone)
  expect([width, height]).toEqual([400, 250])
  // Screen positions become picture positions by subtracting the selection's origin, (450, 320).
  expect(isNear(pixel(square.x + 20 - 450, square.y + 20 - 320), square.color)).toBe(true)
  // The line went from x 470 to 670 at y 350, which is x 20 to 220 at y 30 in the picture; x 100
  // is well within it.
  expect(isNear(pixel(100, 30), red, 40), 'the firm line').toBe(true)
  expect(isNear(pixel(100, 220), otherWindow.color), 'the undone line').toBe(true)
  // Counts the rows around y whose red value exceeds 110. A full line of 8 px covers the rows from
  // y - 4 to y + 3.
  const thickness = (y: number) =>
    [-4, -3, -2, -1, 0, 1, 2, 3].filter(dy => pixel(100, y + dy)[0]! > 110).length
  expect(thickness(30)).toBe(8)
  // A quarter of the pressure must give a thinner line, but still a visible one.
  expect([1, 2, 3, 4]).toContain(thickness(60))
  // Only the second picture has this line, drawn at y 450, so it also proves which picture was
  // read.
  expect(thickness(130)).toBe(8)

  await inLesson.send('teacher-end-lesson')
  await expect.poll(() => shot.isClosed()).toBe(true)
})

it('crops on one of several displays at its own pixel ratio, and follows displays that come and go', async ({
  screen,
  rig,
}) => {
  const displays = join(await rig.folder(), 'displays')
  // Reads as id, size and position; a ratio may follow after "@", as for the second display below.
  const first = '1:1200x800+0+0'
  await writeFile(displays, first)
  // As on Windows computers where Electron doesn't tell which screen is which display.
  const env = { LUMORA_DISPLAYS: displays, LUMORA_SCREEN_CAPTURE: 'unnamed' }
  const client = await rig.inLesson({ env })
  async function plug(list: string[]): Promise<void> {
    await writeFile(displays, list.join(' '))
    // The client takes up the changed file in its own time, so wait until it counts as many
    // displays.
    await expect.poll(async () => (await client.state())['displays']).toHaveLength(list.length)
  }
  async function shoot(): Promise<Page> {
    await client.send('enable-screenshot')
    // Waits for display 1 only; with two plugged in, the caller has to wait for display 2 as well.
    return frozen(client, '1')
  }

  const one = await shoot()
  await untilFocused(one)
  await screen.press('Escape')
  await ended(one)

  await plug([first, '2:720x800+1200+0@1.5'])
  await shoot()
  const two = await frozen(client, '2')
  await useRealFocus(two)
  // Display 2 covers x 1200 to 1920, so x 1500 is on it and x 600 is on display 1. The focus has
  // to follow the pointer.
  const isFocusedAt = (x: number) => screen.point(x, 300).then(() => two.evaluate('document.hasFocus()'))
  await expect.poll(() => isFocusedAt(1500).then(() => isFocusedAt(600))).toBe(false)
  await expect.poll(() => isFocusedAt(1500)).toBe(true)
  await screen.press('Escape')
  await Promise.all([ended(one), ended(two)])

  // Declared displays share one X screen and its ratio, so the page is given this one's.
  const session = await two.context().newCDPSession(two)
  // Zero for width and height leaves the size as it is; only the ratio is overridden.
  const metrics = { width: 0, height: 0, deviceScaleFactor: 1.5, mobile: false }
  await session.send('Emulation.setDeviceMetricsOverride', metrics)
  await shoot()
  await frozen(client, '2')
  await drag(two, [100, 100], [300, 200])
  // A selection on one display takes readiness from the other, where the same drag must then
  // select nothing.
  await one.locator('.screenshot:not(.ready)').waitFor()
  await drag(one, [100, 100], [300, 200])
  expect(await one.locator('.screenshot-crop').count()).toBe(0)
  const phone = await rig.phone('Priya Nair', { join: client.inviteCode })
  await client.button('发送全班', two).click()
  // 200 by 100 CSS pixels at a ratio of 1.5 are 300 by 150 in the picture.
  expect(await received(phone)).toMatchObject({ width: 300, height: 150 })
  await ended(one)

  // The selection goes with its display, and the other one takes clicks again.
  await shoot()
  await frozen(client, '2')
  await drag(two, [100, 100], [300, 200])
  await plug([first])
  await ended(one)
  await shoot()
  // The page of the unplugged display still answers, but must no longer show a frozen picture.
  expect(await two.locator('.screenshot-background').count()).toBe(0)
})

it('gives the focus back to the show after Escape, but leaves it with a companion that was asked', async ({
  screen,
  inShow,
}) => {
  const activations = async () => (await inShow.addin.received('activate')).length
  const mask = inShow.page.locator('.tool-mask')
  await useTile(inShow, '课堂互动', '截图', screen)
  await mask.waitFor()
  // It would fade away in the picture.
  expect(await inShow.page.locator('.actions-bar .panel').isVisible()).toBe(false)
  const shot = await frozen(inShow)
  await screen.click(500, 500)
  await expect.poll(() => cropOf(shot)).toEqual({ x: 0, y: 0, width: 1920, height: 1080 })
  // No companion has been opened yet, so there is nobody to ask.
  expect(await inShow.button('问AI', shot).count()).toBe(0)

  await screen.press('Escape')
  await mask.waitFor({ state: 'detached' })
  // Only a show that has the focus turns its page for a key.
  const slide = async () => ((await inShow.state())['lesson'] as { si: number }).si
  // Presses the key anew on each attempt, since the first may come before the show has its focus
  // back.
  await expect.poll(() => screen.press('Right').then(slide)).toBeGreaterThan(1)

  await inShow.send('open-lecture-assistant', { fold: true })
  const companion = await inShow.window('lecture-assistant')
  // The Chromium shell carries a page's messages over a socket; the test reads them as the companion would.
  const sent: string[] = []
  const session = await shot.context().newCDPSession(shot)
  session.on('Network.webSocketFrameSent', ({ response }) => void sent.push(response.payloadData))
  // Enabled only after the listener is attached, so that no reported frame is missed.
  await session.send('Network.enable')
  await screen.press('Ctrl+Alt+A')
  await expect.poll(() => sent.join()).toContain('ScreenshotReady')
  // The companion's answer to the ready message; the button for asking it is expected after that.
  await inShow.send('send-msg-to-screenshot', { op: 'hello', data: { commands: [] } })
  await frozen(inShow)
  await drag(shot, [100, 100], [300, 200])
  const before = await activations()
  await inShow.button('问AI', shot).click()
  await mask.waitFor({ state: 'detached' })
  // The frames must come in this order, and the size is that of the drag from (100, 100) to (300,
  // 200).
  expect(sent.join()).toMatch(/open-lecture-assistant.*ASK_AI.*"AskAI".*https:.*"width":200,"height":100/)
  // The question is written there.
  await untilFocused(companion)
  // An unchanged count shows that the show did not take the focus back from the companion.
  expect(await activations()).toBe(before)

  await inShow.send('close-lecture-assistant')
  // No key arrives anywhere while the window that has the focus is going.
  const background = shot.locator('.screenshot-background')
  await expect.poll(() => screen.press('Ctrl+Alt+A').then(() => background.isVisible())).toBe(true)
  await frozen(inShow)
  await screen.click(500, 500)
  await inShow.button('发送全班', shot).waitFor()
  expect(await inShow.button('问AI', shot).count()).toBe(0)
})

it('closes by Escape or with a PDF’s show, and also runs as a route of the main window', async ({
  screen,
  inLesson,
}) => {
  await showPdf(inLesson)
  await screen.press('Ctrl+Alt+A')
  const shot = await frozen(inLesson)
  await untilFocused(shot)
  await screen.press('Escape')
  await ended(shot)
  // Escape ended the screenshot only; the PDF is still shown full screen.
  expect((await inLesson.state())['fullscreen']).toBe(true)

  await screen.press('Ctrl+Alt+A')
  await frozen(inLesson)
  await inLesson.dispatch('setFullscreen', false)
  await ended(shot)

  const { page } = inLesson
  await inLesson.open('/screenshot?displayId=1')
  await page.locator('.screenshot-background').waitFor()
  await drag(page, [300, 100], [700, 300])
  const before = (await page.getByRole('toolbar').boundingBox())!
  // Pulls the toolbar by 30 px to the right, holding it 3 px inside its left edge.
  await drag(page, [before.x + 3, before.y + 20], [before.x + 33, before.y + 20])
  expect(await page.getByRole('toolbar').boundingBox()).toMatchObject({ x: before.x + 30 })
})
