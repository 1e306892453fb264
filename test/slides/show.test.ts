/*
 * Steers a running show by real keys and clicks, the remote's shortcuts, the menu and a phone, and
 * compares the page on the screen with what the presenter announces to the service. Two tests
 * present a PDF, the third works over the add-in's show. Each step starts from the page on which
 * the one before has ended, so adding or removing a step shifts the numbers that later steps
 * expect.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { clickThere, useTile } from '../support/actions-bar'
import { slideNumbers } from '../support/addin'
import { expect, it } from '../support/fixtures'
import { startOtherProgram } from '../support/other-program'
import { untilFocused, useRealFocus } from '../support/real-focus'
import type { School } from '../support/school'
import { showPdf } from '../support/slides'

/** What the presenter has said about the show, such as "showpresentation" or "2 true". */
async function said(school: School): Promise<string[]> {
  // An empty list drops a message of another kind, and the order stays, so the tests can compare
  // slices from either end.
  return (await school.received()).flatMap(message => {
    if (message.op === 'slidenav') return [`${message.to} ${message.im}`]
    return message.op.startsWith('show') ? [message.op] : []
  })
}

it('is driven by real keys and the remote’s shortcuts alone', async ({ rig, screen, inLesson, school }) => {
  const { page } = inLesson
  const shows = (number: number) => page.locator('.page-number').getByText(`${number}/6`).waitFor()
  await showPdf(inLesson, { pages: 6 })
  await expect.poll(() => said(school)).toEqual(['showpresentation', '1 true', '1 false'])

  await screen.press('Right')
  await sleep(1000)
  await screen.press('PageDown')
  // The slice skips the three messages from the start of the show. Page 2 is left after a second,
  // too soon for a "2 false", while page 3 stays and gets both messages.
  await expect.poll(async () => (await said(school)).slice(3)).toEqual(['2 true', '3 true', '3 false'])

  // Menu, thumbnails, slide 5.
  await screen.press('Ctrl+Shift+Alt+F9')
  await page.getByRole('menu').waitFor()
  await screen.press('Right')
  await screen.press('Enter')
  await page.locator('.thumbnail').waitFor()
  // The list opens on the current page, 3, so two steps down mark page 5.
  await screen.press('Down')
  await screen.press('Down')
  await page.locator('.thumbnail .active').getByText('5/6').waitFor()
  // With the thumbnails open, this shortcut takes the marked page into the show, as the 5 below
  // proves.
  await screen.press('Ctrl+Shift+Alt+F8')
  await page.locator('.thumbnail').waitFor({ state: 'detached' })
  await shows(5)
  await screen.press('Left')
  await shows(4)

  await screen.press('Ctrl+Shift+Alt+F7')
  await page.locator('.thumbnail').waitFor()
  // Here the shortcut closes the thumbnails; further down, with nothing open, the same one opens
  // the menu.
  await screen.press('Ctrl+Shift+Alt+F6')
  await page.locator('.thumbnail').waitFor({ state: 'detached' })

  // Over a show of our own, where Escape is a global shortcut.
  await screen.press('Ctrl+Shift+Alt+F9')
  await page.getByRole('menu').waitFor()
  await screen.press('Escape')
  await page.getByRole('menu').waitFor({ state: 'detached' })
  await useTile(inLesson, '更多', '邀请')
  const invitation = page.getByRole('region', { name: '邀请' })
  await invitation.waitFor()
  await screen.press('Escape')
  await invitation.waitFor({ state: 'detached' })
  await shows(4)

  // The first click after another program only brings the show back to the front.
  await untilFocused(page)
  const other = await startOtherProgram(rig, screen)
  other.focus()
  await page.waitForFunction(() => !document.hasFocus())
  await sleep(1000)
  await screen.click(1500, 700)
  await untilFocused(page)
  // Page 4 was there before the click too, so a wrongly turned page needs a moment to show itself
  // before the check means anything.
  await sleep(1000)
  await shows(4)
  await screen.click(1500, 700)
  await shows(5)

  // The companion is a part of the lesson: the click after a question there is meant for the slide.
  await inLesson.send('open-lecture-assistant', { fold: false })
  const companion = await inLesson.window('lecture-assistant')
  await inLesson.button('请输入你的问题', companion).waitFor()
  await useRealFocus(companion)
  await clickThere(inLesson.button('请输入你的问题', companion), screen)
  await companion.waitForFunction(() => document.hasFocus())
  await sleep(1000)
  await screen.click(600, 700)
  // One click is enough to get from 5 to 6, unlike after the other program above, where the first
  // click was used up by the focus.
  await shows(6)
  await inLesson.send('close-lecture-assistant')
  await screen.press('Left')
  await screen.press('Left')
  await shows(4)

  // The menu opens on the entry that was used last, and wraps around to "End show".
  await screen.press('Ctrl+Shift+Alt+F6')
  await page.getByRole('menu').waitFor()
  // The thumbnails were chosen last, one step to the right of where the menu first opened. The
  // first Left goes back there, the second wraps around to the end.
  for (const key of ['Left', 'Left', 'Enter']) await screen.press(key)
  await inLesson.button('全屏放映').waitFor()
  await expect.poll(async () => (await said(school)).slice(-2)).toEqual(['4 false', 'showfinished'])

  // The lesson ends elsewhere during the show.
  await inLesson.button('全屏放映').click()
  await shows(4)
  await school.push(inLesson.lessonId, { op: 'lessonfinished' })
  // These are the measures of a window and not of the whole screen, so the show has been left
  // together with the lesson.
  await expect.poll(() => page.evaluate(() => [innerWidth, innerHeight])).toEqual([1040, 640])
})

it('follows the teacher’s phone, shows on a student’s, and catches up after a lost connection', async ({
  inLesson,
  rig,
  school,
}) => {
  const { page, inviteCode, lessonId } = inLesson
  const remote = await rig.phone('陈志远', { join: inviteCode })
  const student = await rig.phone('王梓涵', { join: inviteCode })
  const tap = (name: string) => inLesson.button(name, remote).click()
  await showPdf(inLesson)

  await tap('下一页')
  await student.getByText('2/3').waitFor()
  await expect
    .poll(() => student.locator('.slide img').evaluate((img: HTMLImageElement) => img.naturalWidth))
    .toBeGreaterThan(0)
  await inLesson.button('不懂', student.locator('.slides')).click()
  await student.locator('.slides').getByRole('button', { pressed: true }).waitFor()

  // The page is turned right after the cut, so the student sees 3/3 only if the client makes up
  // for what the lost connection has missed.
  await school.control('cut', { lessonId })
  await page.keyboard.press('ArrowRight')
  await student.getByText('3/3').waitFor()

  await inLesson.open('/thumbnail')
  // The student's single press of 不懂 on page 2 is counted here, after the connection was lost and
  // found again.
  await page.locator('.thumbnail li', { hasText: '2/3' }).getByText('x1').waitFor()
  await tap('结束放映')
  await page.locator('.thumbnail').waitFor({ state: 'detached' })
  await student.locator('.slide').waitFor({ state: 'detached' })

  // After the last page comes the end screen, then the show ends.
  await tap('开始放映')
  // The show resumes on page 3, the last one, so a single step already leads to the end screen.
  await tap('下一页')
  await page.getByText('放映结束，再按一次退出').waitFor()
  await tap('下一页')
  await inLesson.button('全屏放映').waitFor()
})

it('offers the problem, the QR code and the thumbnails over the add-in’s show', async ({
  screen,
  inShow,
}) => {
  const { page, addin } = inShow
  async function openMenu(): Promise<void> {
    await screen.press('Ctrl+Shift+Alt+F9')
    await page.getByRole('menu').waitFor()
  }
  await addin.goTo(slideNumbers.singleChoice)
  await openMenu()
  // On a slide with a problem, the menu opens with the entry for sending it already marked.
  expect(await page.locator('[role=menuitem].active').innerText()).toContain('发送题目')
  await page.getByRole('menuitem', { name: '二维码' }).click()
  await page.locator('.teacher-index.QRFullScreen').waitFor()
  await screen.press('Ctrl+Shift+Alt+F8')
  await page.locator('.teacher-index.QRFullScreen').waitFor({ state: 'detached' })

  // Escape closes what lies on top of the show.
  await openMenu()
  await page.getByRole('menuitem', { name: '缩略图' }).click()
  await page.locator('.thumbnail').waitFor()
  // This key goes to the page itself and not through the system, so it tests the page's own
  // handling and no global shortcut.
  await page.keyboard.press('Escape')
  await page.locator('.thumbnail').waitFor({ state: 'detached' })

  await openMenu()
  await page.getByRole('menuitem', { name: '缩略图' }).click()
  await page.locator('.thumbnail li').first().click()
  // The list must hold exactly one message, so closing the thumbnails by Escape before has not
  // moved the add-in's show.
  await expect.poll(() => addin.received('navtoslide')).toMatchObject([{ to: 1, msgid: 1234 }])
})
