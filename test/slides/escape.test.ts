import { setTimeout as sleep } from 'node:timers/promises'
import { useTile } from '../support/actions-bar'
import { expect, it } from '../support/fixtures'
import { startOtherProgram } from '../support/other-program'
import { dispatchInPage } from '../support/page-store'
import { untilFocused, useRealFocus } from '../support/real-focus'
import { showPdf } from '../support/slides'
import { waitFor } from '../support/waiting'

it('closes what lies on top of a show by Escape, wherever the focus is, and then ends the show', async ({
  rig,
  screen,
  inLesson,
}) => {
  const { page } = inLesson
  const other = await startOtherProgram(rig, screen)
  const danmu = page.locator('.lesson-danmus')
  const showDanmu = () => dispatchInPage(inLesson, 'setDanmuWindowStatus', 1).then(() => danmu.waitFor())
  const isFullScreen = async () => (await inLesson.state())['fullscreen']

  // Without a show, the key is the other program's.
  await untilFocused(page)
  await showDanmu()
  other.focus()
  await page.waitForFunction(() => !document.hasFocus())
  await sleep(500)
  expect(await other.getsKey('Escape')).toBe(true)

  // The phone starts the show while the client is minimised.
  await inLesson.send('win-minimize')
  await showPdf(inLesson)
  await page.waitForFunction(() => document.hasFocus())

  // A file dialog of the client's own.
  await inLesson.dispatch('setHasOpenedCourseware', true)
  await useTile(inLesson, '课件', '本地课件')
  const files = await inLesson.window('/-shell/dialog')
  await inLesson.button('取消', files).waitFor()
  await page.waitForFunction(() => !document.hasFocus())
  await screen.press('Escape')
  await waitFor(() => files.isClosed(), 'the end of the file dialog')
  expect(await isFullScreen()).toBe(true)

  other.focus()
  await expect.poll(() => other.getsKey('Escape')).toBe(false)
  await screen.press('Escape')
  await danmu.waitFor({ state: 'detached' })

  // In the panel's text field, where an input method gets the key first.
  await inLesson.send('show-main-win')
  await untilFocused(page)
  await dispatchInPage(inLesson, 'setDanmuStatus', true)
  await showDanmu()
  await danmu.getByRole('textbox').click()
  const keyboard = await page.context().newCDPSession(page)
  await keyboard.send('Input.imeSetComposition', { text: 'zhendong', selectionStart: 8, selectionEnd: 8 })
  await screen.press('Escape')
  await sleep(500)
  expect(await danmu.count()).toBe(1)
  await keyboard.send('Input.insertText', { text: '振动' })
  // Held down, it closes one thing only.
  await page.keyboard.down('Escape')
  await danmu.waitFor({ state: 'detached' })
  await page.keyboard.down('Escape')
  await page.keyboard.up('Escape')

  // A dialog over a panel, with the focus elsewhere.
  await showDanmu()
  await useTile(inLesson, '课件', '课件库')
  const dialog = page.getByRole('dialog')
  await dialog.waitFor()
  // It stays for a moment, and would take a key of its own.
  await page.locator('.bar-menu').waitFor({ state: 'detached' })
  other.focus()
  await expect.poll(() => other.getsKey('Escape')).toBe(false)
  await screen.press('Escape', () => sleep(1000))
  await dialog.waitFor({ state: 'detached' })
  expect(await danmu.count()).toBe(1)
  await screen.press('Escape')
  await danmu.waitFor({ state: 'detached' })
  expect(await isFullScreen()).toBe(true)

  // Whoever is in the companion's window means that, and not what lies below it.
  await showDanmu()
  await inLesson.send('open-lecture-assistant', { fold: false })
  const companion = await inLesson.window('lecture-assistant')
  await inLesson.button('隐藏', companion).waitFor()
  await useRealFocus(companion)
  await screen.click(...(await companion.evaluate(() => [screenX + 200, screenY + 300] as const)))
  await companion.waitForFunction(() => document.hasFocus())
  await screen.press('Escape')
  await companion.locator('.unfolded').waitFor({ state: 'detached' })
  expect(await danmu.count()).toBe(1)
  other.focus()
  await companion.waitForFunction(() => !document.hasFocus())
  await expect.poll(() => other.getsKey('Escape')).toBe(false)
  await screen.press('Escape')
  await danmu.waitFor({ state: 'detached' })
  expect(await isFullScreen()).toBe(true)

  await screen.press('Escape')
  await page.locator('.teacher-index.lesson-quit').waitFor()
  expect(await isFullScreen()).toBe(false)
  await expect.poll(() => other.getsKey('Escape')).toBe(true)
})

it('closes a page over PowerPoint’s show by Escape while another program has the focus', async ({
  rig,
  screen,
  inShow,
}) => {
  const { page, addin } = inShow
  const other = await startOtherProgram(rig, screen)
  await useRealFocus(page)
  // The show takes the focus when it begins, and a second later.
  await expect.poll(() => addin.received('activate')).toHaveLength(2)
  for (const address of ['/contributions', '/wordclouddanmu?type=danmu&num=1&keyword=x']) {
    await inShow.open(address)
    const opened = page.locator('.teacher-index > .page')
    await opened.waitFor()
    // The opened page takes the focus. Until the client has given back the key for that, it is still registered from before.
    await page.waitForFunction(() => document.hasFocus())
    await expect.poll(() => other.getsKey('Escape')).toBe(true)
    other.focus()
    await expect.poll(() => other.getsKey('Escape')).toBe(false)
    await screen.press('Escape')
    await opened.waitFor({ state: 'detached' })
    // Its own show has uses for the key.
    await expect.poll(() => other.getsKey('Escape')).toBe(true)
  }
  expect((await addin.state()).show).toBeTruthy()
})
