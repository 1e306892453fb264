/*
 * Walks through the list of schemes as a teacher does, then checks how a slide's markup and
 * background are shown and saved. The first test keeps one window open while schemes are created,
 * renamed, copied and deleted, and compares the list of titles after these steps. The second
 * compares what the window shows with what savedScheme reads back from the service.
 */
import { expect, it } from '../support/fixtures'
import { askToClose, createScheme, openDirector, savedScheme } from './director'

it('leads from the guide to a scheme, which can be renamed, copied and deleted', async ({
  signedIn,
  school,
}) => {
  const { button } = signedIn
  await button('导播').click()
  await button('开启体验').click()
  const page = await signedIn.window('/director/index.html')
  const titles = () => page.locator('.program-card .title').allTextContents()
  // The title has to match exactly, because a copy's title contains the original's: <b>x</b> is
  // also a part of <b>x</b>-副本, and a loose match would find two cards.
  const choose = async (title: string, action: string) => {
    await button(
      '操作',
      page.locator('.program-card', { has: page.getByTitle(title, { exact: true }) }),
    ).click()
    await page.getByRole('menuitem', { name: action }).click()
  }
  const others = '线性代数课程论文答辩'

  await button('新建导播方案', page).click()
  const template = page.getByRole('listitem').filter({ hasText: '深色研讨会模板' })
  await button('预览', template).click()
  await page.getByText('三人竖屏').waitFor()
  // The browser's own list of loaded resources shows which scripts the preview has fetched. The
  // editor, the lesson, the station and their large libraries must not be among them yet.
  const scripts = await page.evaluate<string[]>(
    `performance.getEntriesByType('resource').map(({ name }) => name)`,
  )
  expect(
    scripts.filter(name => /director-(editor|lesson|station)|face|prosemirror|mediasoup/.test(name)),
  ).toEqual([])

  // A creation that fails leaves the dialog open for another try.
  await school.fail('/api/v3/live/caster/create', { status: 500, times: 1 })
  // The listener is set up before the click, or the message could come before anyone waits for it.
  const failed = page.waitForEvent('console', message => message.text().startsWith('createProgram:'))
  await button('使用', page).click()
  await failed
  await button('使用', page).click()
  await page.waitForURL(/#\/edit\/\d+\?tid=2$/)
  await expect.poll(() => page.locator('.thumbnail-slide').count()).toBe(9)

  // From the editor the close button leads back to the list. The window itself closes when the
  // same is asked on the list, as at the end of this test.
  await askToClose(page)
  await expect.poll(titles).toEqual(['深色研讨会方案', others])
  await choose('深色研讨会方案', '重命名')
  // Typing does not clear the field first, so the new title can stand alone only if the old one
  // was selected. The tags must appear in the list as plain text.
  await page.getByRole('textbox').pressSequentially('<b>x</b>')
  await page.keyboard.press('Enter')
  await expect.poll(titles).toEqual(['<b>x</b>', others])

  await choose('<b>x</b>', '复制方案')
  // A copy opens in the editor, which has to be there before it is asked to close.
  await page.locator('.thumbnail-slide').first().waitFor()
  await askToClose(page)
  await expect.poll(titles).toEqual(['<b>x</b>-副本', '<b>x</b>', others])

  await choose('<b>x</b>', '删除方案')
  await button('删除', page).click()
  await expect.poll(titles).toEqual(['<b>x</b>-副本', others])
  // This scheme belongs to another teacher, so its deletion is refused with a message.
  await choose(others, '删除方案')
  await button('删除', page).click()
  await page.getByText('您不能删除其他老师创建的方案').waitFor()

  await askToClose(page)
  await expect.poll(() => page.isClosed()).toBe(true)

  // The guide shows only once.
  await button('导播').click()
  const again = await signedIn.window('/director/index.html')
  await again.getByText(others).waitFor()
})

it('shows a scheme’s markup cleaned, and changes the background of one slide or of all', async ({
  signedIn,
  school,
}) => {
  const teacher = await school.phoneOf('林晓燕')
  // If the handler ran, it would change the page's title. The check below expects the image to
  // stay and its handler to be gone.
  const content = '<p>开幕<img src="x" onerror="document.title = \'run\'"></p>'
  const scheme = await createScheme(teacher, {
    // The second slide gets one shape, a copy of the first slide's second shape with this content
    // in it.
    slides: ([first, second]) => [first!, { ...second!, shapes: [{ ...first!.shapes[1]!, content }] }],
  })
  const saved = async () => (await savedScheme(teacher, scheme.liveCasterId)).slides
  const backgrounds = async () => (await saved()).map(({ background }) => background?.image)
  const page = await openDirector(signedIn, scheme)
  const markup = page.locator('.thumbnail-slide .slide-markup', { hasText: '开幕' })
  expect(await markup.innerHTML()).toBe('<p>开幕<img src="x"></p>')

  async function upload(name: string, apply: string): Promise<void> {
    // A small piece of the page's own screenshot serves as a valid PNG, so no image file is
    // needed.
    const buffer = await page.screenshot({ clip: { x: 0, y: 0, width: 64, height: 36 } })
    await signedIn.button('切换背景', page).click()
    await page.locator('.change-background input').setInputFiles({ name, mimeType: 'image/png', buffer })
    // The image appears under its name once it can be used, so applying it waits for that.
    await page.locator(`.change-background img[src$="${name}"]`).waitFor()
    await signedIn.button(apply, page).click()
  }

  await upload('all.png', '应用全部页面')
  const all = expect.stringMatching(/all\.png$/)
  await expect.poll(backgrounds).toEqual([all, all])

  await upload('one.png', '应用当前页面')
  await askToClose(page)
  await expect.poll(backgrounds).toEqual([expect.stringMatching(/one\.png$/), all])
  // The cleaning is for display: the stored markup still has its handler after two saves.
  expect((await saved())[1]?.shapes[0]?.content).toBe(content)
})
