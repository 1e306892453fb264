/*
 * Operates the client through the pointer and keys of a GNOME desktop, where the window manager
 * decides who gets the input. The first test goes from the sign-in to a slide and a stroke on the
 * blackboard. The second follows the keyboard focus between a presentation, another program and
 * the lesson's windows, and reads the slide number to learn who received a key.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { afterEach, vi } from 'vitest'
import { clickThere, useTile } from '../support/actions-bar'
import { blackboardOf } from '../support/blackboard'
import { expect, it } from '../support/fixtures'
import { inkAt } from '../support/ink'
import { enterLesson } from '../support/lesson'
import { showPdf } from '../support/slides'
import { otherWindow, showOtherProgram } from '../tools/other-program'

afterEach(() => vi.unstubAllEnvs())

it('signs in, turns a slide and writes on the blackboard by the mouse and keys of a GNOME desktop', async ({
  rig,
}) => {
  const desktop = await rig.gnome()
  const client = await rig.client()
  const { page, button } = client
  await clickThere(button('确定'), desktop)
  await clickThere(button('账密登录'), desktop)
  await clickThere(page.locator('.field input').first(), desktop)
  await desktop.type('13800000002')
  await desktop.press('Tab')
  await desktop.type('lumora2026')
  await desktop.press('Enter')
  await clickThere(page.frameLocator('iframe').getByRole('button', { name: '我不是机器人' }), desktop)
  await page.getByText('陈志远', { exact: true }).first().waitFor()

  await showPdf(Object.assign(client, await enterLesson(client)))
  const shows = (number: number) => page.locator('.page-number').getByText(`${number}/3`).waitFor()
  await shows(1)
  await desktop.press('Right')
  await shows(2)

  await useTile(client, '课堂互动', '板书')
  const board = blackboardOf(client)
  await board.shows('1/1')
  // Down, and then to the right.
  await desktop.drag([400, 400], [400, 700], () => desktop.point(900, 700))
  // The stroke runs down from (400, 400) to (400, 700) and then right to (900, 700). One point on
  // each leg is looked at, so a stroke that lost its corner would be noticed.
  await expect.poll(() => inkAt(board.canvas, [400, 500], [800, 700])).toEqual(['#000000', '#000000'])
})

it('gives the keys to the program that is clicked below the lesson’s windows, and back to PowerPoint’s show', async ({
  rig,
}) => {
  const desktop = await rig.gnome()
  const client = await rig.inShow()
  const { addin } = client
  const slide = async () => (await addin.state()).slide
  // The pointer tools' button gives the focus back to the show when it opens, and a second later.
  await expect.poll(() => addin.received('activate')).toHaveLength(2)
  vi.stubEnv('XAUTHORITY', desktop.env['XAUTHORITY'])
  await showOtherProgram(rig, desktop)
  const { x, y, width, height } = otherWindow

  // GNOME forgets that the lesson's window lets the mouse through as soon as it draws something, such as its bar that goes.
  await desktop.point(960, 1070)
  await client.page.locator('.actions-bar:hover').waitFor()
  await desktop.point(x + width / 2, y + height - 10)
  await sleep(1000)
  await desktop.click(x + width / 2, y + height - 10)
  await desktop.press('Right')
  // That a slide does not turn cannot be polled for, so a wrong turn gets this long to show up.
  await sleep(1500)
  expect(await slide()).toBe(1)

  await client.send('open-danmu-live', { showOpen: true })
  await (await client.window('#/danmulive')).getByText('老师已开启弹幕').waitFor()
  await desktop.click(x + width / 2, y + 10)
  await desktop.press('Alt+Tab')
  // Each attempt presses the key once more until the show has the focus. Several presses may then
  // count, hence "greater than 1" and not 2.
  await expect.poll(() => desktop.press('Right').then(slide)).toBeGreaterThan(1)
})
