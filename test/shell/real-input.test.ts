/*
 * Teaches a short lesson with real pointer and key input on two simulated displays at double
 * scale. It cancels a file dialog by key, walks through folders to a file in a second one, starts
 * the class and turns a page. The window's place and scale are compared before and after.
 */
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { samplePdf } from '../../scripts/sample-pdf'
import { centreOf, clickThere, useTile } from '../support/actions-bar'
import { expect, it } from '../support/fixtures'
import { waitFor } from '../support/waiting'

it('teaches by mouse and keys on a high-resolution laptop that has a projector on its left', async ({
  rig,
}) => {
  const screen = await rig.screen('3840x1600')
  // In the page's units the 3840 × 1600 screen is 1920 × 800: the projector takes x 0 to 640 and
  // the laptop the 1280 from there on. The window must therefore start at 640.
  const displays = '1280x800+640+0 640x800+0+0'
  const client = await rig.inLesson({ env: { GDK_SCALE: '2', LUMORA_DISPLAYS: displays } })
  const { page } = client
  const place = () => page.evaluate(() => [screenX, screenY, innerWidth, innerHeight, devicePixelRatio])
  expect(await place()).toEqual([640, 0, 1280, 800, 2])

  const folder = join(client.profile, 'Documents', '力学')
  await mkdir(folder, { recursive: true })
  // Thirty files, of which the last, number 39, is the one chosen later.
  for (let number = 10; number < 40; number++) {
    await writeFile(join(folder, `第${number}讲.pdf`), samplePdf(2))
  }
  await client.dispatch('setHasOpenedCourseware', true)
  const openDialog = async () => {
    await useTile(client, '课件', '本地课件')
    const dialog = await client.window('/-shell/dialog')
    // Once this button is there, the dialog has been drawn and can take the Escape or the double
    // clicks that follow.
    await dialog.getByRole('button', { name: '取消', exact: true }).waitFor()
    return dialog
  }
  const cancelled = await openDialog()
  await screen.press('Escape')
  await waitFor(() => cancelled.isClosed(), 'the end of the dialog')
  const dialog = await openDialog()
  for (const name of ['../', 'Documents/', '力学/', '第39讲.pdf']) {
    const entry = dialog.getByRole('button', { name, exact: true })
    await screen.doubleClick(...(await centreOf(entry)))
  }
  await page.getByText('第39讲.pdf').first().waitFor()

  await clickThere(client.button('开始上课'), screen)
  const shows = (number: number) => page.locator('.page-number').getByText(`${number}/2`).waitFor()
  await shows(1)
  await screen.press('Right')
  await shows(2)
  expect(await place()).toEqual([640, 0, 1280, 800, 2])
})
