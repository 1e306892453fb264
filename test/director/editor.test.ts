/*
 * Edits schemes in the director window as a user would, and compares the page's own state with the
 * slides that the service has stored. Most tests get their editor from the edit fixture, which
 * creates a scheme, opens it and returns a reader for the saved slides. The later tests block or
 * delay the update request to see what becomes of edits that have not arrived. Saving runs behind
 * the typing, so a test polls for the last change before it reads the rest.
 */
import type { Page } from 'playwright-core'
import type { DirectorSlide, ProgramSummary } from '../../src/shared/records/director'
import { expect, it as base } from '../support/fixtures'
import { askToClose, createScheme, openDirector, savedScheme } from './director'
import { dragBy, editorReady, editorState, pointOf } from './editor'

interface Editor {
  page: Page
  saved: () => Promise<DirectorSlide[]>
}

/**
 * The fixture hands out a function instead of a finished page, because each test decides which
 * slides its scheme begins with. A test that also asks for signedIn gets the same client that the
 * editor runs in.
 */
const it = base.extend<{ edit: (slides: (layouts: DirectorSlide[]) => DirectorSlide[]) => Promise<Editor> }>({
  edit: ({ signedIn, school }, use) =>
    use(async slides => {
      const teacher = await school.phoneOf('林晓燕')
      const scheme = await createScheme(teacher, { slides })
      const page = await openDirector(signedIn, scheme)
      await editorReady(page)
      return { page, saved: async () => (await savedScheme(teacher, scheme.liveCasterId)).slides }
    }),
})

/**
 * Keeps the template's order whatever the order of the ids: 1005, 1004 selects the same slides in
 * the same order as 1004, 1005. An id that the template lacks is passed over silently.
 */
const layouts =
  (...ids: number[]) =>
  (all: DirectorSlide[]) =>
    all.filter(({ slideTemplateId }) => ids.includes(slideTemplateId!))

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const onCanvas = (page: Page, selector: string) => page.locator('.director-editor-canvas').locator(selector)

/**
 * Returns the ids that a shape refers to but that no shape on the same slide has; an empty list
 * means that the links are whole. With association "a" and a field for "b", flat gives "a" and
 * "b", and if only "a" exists the result is "b".
 */
function brokenLinks(slides: DirectorSlide[]): string[] {
  return slides.flatMap(({ shapes }) =>
    shapes
      .flatMap(({ association, fields = [] }) =>
        [association ?? [], fields.map(({ shapeId }) => shapeId)].flat(),
      )
      .filter(id => !shapes.some(shape => shape.id === id)),
  )
}

it('moves, resizes, styles and removes shapes, and saves the last keystroke on leaving', async ({ edit }) => {
  const { page, saved } = await edit(layouts(1004, 1005))
  const selection = onCanvas(page, '.selection-frame')
  await onCanvas(page, '[data-use=user]').click()
  // Takes hold of the top edge a quarter of the way along, clear of its middle and corners, so
  // that the drag moves the frame and does not resize it.
  await dragBy(page, await pointOf(selection, 0.25, 0), 40, 20)
  await dragBy(page, await pointOf(selection.locator('[data-anchor=south-east]')), -20, -30)
  // Mouse distances are screen pixels while shapes are stored in slide units. At a scale of 0.5,
  // the 40 pixels to the right would become 80 units and move left from 60 to 140.
  const { canvasScale } = await editorState(page)

  // The card panel, to which the frame and four captions are linked.
  await page.mouse.click(...(await pointOf(onCanvas(page, '.slide-shape:not([data-use])').last(), 0.5, 0.9)))
  // The links that other shapes have to the panel must go with it, which brokenLinks checks at the
  // end.
  await page.keyboard.press('Delete')

  const text = onCanvas(page, '.ProseMirror').first()
  await text.click()
  await page.keyboard.press('Control+a')
  await page.keyboard.type('Optics')
  await page.keyboard.press('Control+b')
  await button(page, '右对齐').click()
  await button(page, '文字颜色').click()
  await button(page, '#F6DF38').click()
  await expect.poll(async () => (await editorState(page)).richtextAttrs?.color).toBe('#F6DF38')
  // An input field keeps Delete for itself.
  await page.getByRole('textbox', { name: '字号' }).fill('72')
  await page.keyboard.press('Delete')
  // Enter gives the keyboard back to the text, so the next word lands in the title with the new
  // size.
  await page.keyboard.press('Enter')
  await page.keyboard.type('Light')
  // Leaves directly after the last key, without a pause or the save button. Waiting for this last
  // word below matters, since an earlier save could already hold the rest.
  await page.evaluate('history.back()')

  await expect.poll(async () => JSON.stringify(await saved())).toContain('Light')
  const slides = await saved()
  const title = slides[0]!.shapes.find(({ content }) => content?.includes('Light'))!.content
  expect(title).toMatch(/text-align: right.*color: rgb\(246, 223, 56\).*font-size: 72px.*>Light</)
  expect(title).not.toContain('strong')
  expect(slides[0]!.shapes.find(({ use }) => use === 'user')).toMatchObject({
    left: expect.closeTo(60 + 40 / canvasScale),
    top: expect.closeTo(220 + 20 / canvasScale),
    width: expect.closeTo(438 - 20 / canvasScale),
    height: expect.closeTo(246 - 30 / canvasScale),
  })
  expect(slides.map(({ shapes }) => shapes.length)).toEqual([9, 15])
  expect(brokenLinks(slides)).toEqual([])
})

it('adds, copies, moves, renames and deletes the built-in slides of an empty scheme', async ({ edit }) => {
  const { page, saved } = await edit(() => [])
  const entries = page.locator('.slide-entry')
  await expect.poll(() => entries.count()).toBe(9)

  await entries.nth(1).click()
  await page.keyboard.press('Delete')
  await button(page, '删除').click()
  await expect.poll(() => entries.count()).toBe(8)

  await entries.first().click()
  await button(page, '新建一页').click()
  await button(page, '两人横屏').click()
  await expect.poll(() => entries.count()).toBe(9)
  await entries.nth(1).click()
  // Copying a slide adds the duplicate at once; no paste follows.
  await page.keyboard.press('Control+c')
  await expect.poll(() => entries.count()).toBe(10)

  await entries.nth(2).dragTo(entries.first())
  await entries.first().getByText('1. 两人横屏').waitFor()
  await button(page, '重命名').click()
  await page.getByPlaceholder('请输入页面名称').fill('<b>开场</b>')
  await button(page, '确定').click()
  // The new slide went in after the title slide and its copy after that. Dragging the third entry
  // to the front gives copy, title slide, new slide, and the copy is then renamed. The tags in its
  // name must survive as plain text.
  const expected = ['<b>开场</b>', '标题页', '两人横屏', '个人分享']
  await expect.poll(async () => (await saved()).slice(0, 4).map(({ title }) => title)).toEqual(expected)

  // Typed text belongs to its own slide, although the next one is chosen before it was reported.
  await onCanvas(page, '.ProseMirror').first().click()
  await page.keyboard.type('Welcome')
  await entries.nth(1).click()
  await button(page, '切换布局').click()
  await page.locator('.layout-switch li', { hasText: '出镜分享' }).getByRole('button').click()
  await button(page, '保存').click()

  await expect.poll(async () => (await saved())[1]!.slideTemplateId).toBe(1004)
  const slides = await saved()
  // The expected flags are true for the first slide and false for the others, which gives 0. Lost
  // text would give -1, and text that slipped into the second slide would give 1.
  expect(slides.map(slide => JSON.stringify(slide).includes('Welcome')).lastIndexOf(true)).toBe(0)
  await expect
    .poll(async () => (await editorState(page)).slides.map(({ id }) => id))
    .toEqual(slides.map(({ id }) => id))
  expect(brokenLinks(slides)).toEqual([])
})

it('undoes 19 of 25 edits, then the typing since the last pause, and saves the undone state', async ({
  edit,
}) => {
  const { page, saved } = await edit(layouts(1004))
  const frameLeft = (slides: DirectorSlide[]) => slides[0]!.shapes.find(({ use }) => use === 'user')!.left
  const left = async () => frameLeft((await editorState(page)).slides)
  async function undo(): Promise<void> {
    await page.clock.fastForward(200)
    await page.keyboard.press('Control+z')
  }

  await page.clock.install()
  await onCanvas(page, '[data-use=user]').click()
  // Entry n is the position after n drags, with the starting position at 0.
  const lefts = [await left()]
  for (let count = 1; count <= 25; count++) {
    await dragBy(page, await pointOf(onCanvas(page, '.selection-frame'), 0.25, 0), 4, 0)
    // The pause closes the step. Without it, several drags could end up in one undo step and the
    // positions would no longer match.
    await page.clock.fastForward(500)
    lefts.push(await left())
  }
  // The first undo returns to entry 24 and the nineteenth to entry 6, where the history ends.
  for (let count = 1; count <= 19; count++) {
    await undo()
    await expect.poll(left).toBe(lefts[25 - count])
  }
  // One more undo must change nothing; the position is compared with entry 6 again after the next
  // undo.
  await undo()

  const title = onCanvas(page, '.ProseMirror').first()
  await title.click()
  await page.keyboard.press('Control+a')
  await page.keyboard.insertText('typo')
  await undo()
  await expect.poll(() => title.innerText()).toBe('请输入研讨会标题')
  expect(await left()).toBe(lefts[6])

  await title.click()
  await page.keyboard.insertText('Optics')
  await page.clock.fastForward(500)
  // Only 200 ms pass between this and the undo, while the word before it was followed by 500 ms.
  // The undo therefore removes this part and leaves "Optics" at the end.
  await page.keyboard.insertText(' and lihgt')
  await undo()
  await expect.poll(() => title.innerText()).toMatch(/Optics$/)
  await button(page, '切换布局').click()
  await page.locator('.layout-switch li', { hasText: '两人横屏' }).getByRole('button').click()
  await undo()
  await expect.poll(() => title.innerText()).toContain('Optics')
  await page.clock.fastForward(100)
  await expect.poll(() => page.getByRole('textbox', { name: '字号' }).inputValue()).toBe('60')
  await undo()

  // Gives the delayed save time to run on the page's clock. The stored frame must be back at entry
  // 6, with the layout change undone as well.
  await page.clock.fastForward(10_000)
  await expect.poll(async () => frameLeft(await saved())).toBe(lefts[6])
})

it('reports a failed save, asks before leaving unsaved, and saves when the client quits', async ({
  edit,
  signedIn,
}) => {
  const { page, saved } = await edit(layouts(1004))
  await page.route('**/caster/update', route => route.abort())
  await onCanvas(page, '.ProseMirror').first().click()
  await page.keyboard.type('Optics')
  await button(page, '保存').click()
  await page.getByText('保存失败，稍后将自动重试').waitFor()

  await askToClose(page)
  await page.getByText('最近的修改尚未保存').waitFor()
  await button(page, '取消').click()
  // Lets updates through again before the client quits, since the save on quitting needs the
  // connection.
  await page.unrouteAll()

  // The slides are read once afterwards, without polling, so quitting may finish only when the
  // save has arrived.
  await signedIn.quit()
  expect(JSON.stringify(await saved())).toContain('Optics')
})

it('offers the last edits of a scheme that is opened again before a slow save has arrived', async ({
  edit,
}) => {
  const { page } = await edit(layouts(1004))
  // Taken before any typing, to serve later as the outdated answer.
  const data = (await editorState(page)).program
  let send = () => {}
  const isSent = new Promise<void>(resolve => (send = resolve))
  await page.route('**/caster/update', route => isSent.then(() => route.continue()))
  await onCanvas(page, '.ProseMirror').first().click()
  await page.keyboard.type('Optics')
  await page.evaluate('history.back()')

  // The service answers with the slides as they were, and has the edits by the time that its answer is here.
  await page.route('**/caster/detail*', async route => {
    // Start listening before the held save is let go, or its response could be missed. The old
    // slides are sent only after that response, so the page receives an answer that is older than
    // what the service holds.
    const isSaved = page.waitForResponse('**/caster/update')
    send()
    await isSaved
    // The page drops what is saved now.
    await page.waitForTimeout(500)
    await route.fulfill({ json: { code: 0, data } })
  })
  await page.locator('.program-card .open').first().click()
  await button(page, '恢复').click()
  await onCanvas(page, '.ProseMirror').first().getByText('Optics').waitFor()
})

it('offers the edits that a lost connection and a crash have kept from the service', async ({
  signedIn: client,
  school,
}) => {
  const teacher = await school.phoneOf('林晓燕')
  const scheme = await createScheme(teacher, { slides: layouts(1004) })
  const open = async () => {
    const page = await openDirector(client, scheme)
    await editorReady(page)
    return page
  }
  const saved = async () => JSON.stringify((await savedScheme(teacher, scheme.liveCasterId)).slides)

  let page = await open()
  // The block belongs to this page alone. The page opened after the restart has none, so the
  // restored edits can reach the service.
  await page.route('**/caster/update', route => route.abort())
  await onCanvas(page, '.ProseMirror').first().click()
  await page.keyboard.type('Optics')
  await button(page, '保存').click()
  await page.getByText('保存失败，稍后将自动重试').waitFor()
  // Unlike quitting, this leaves no chance to save. The failure message was awaited first, so the
  // edits exist only on the client's side.
  await client.kill()

  await client.start()
  page = await open()
  await button(page, '恢复').click()
  await onCanvas(page, '.ProseMirror').first().getByText('Optics').waitFor()
  await expect.poll(saved).toContain('Optics')

  // Nothing is left to restore.
  await askToClose(page)
  page = await open()
  expect(await page.getByRole('alertdialog').count()).toBe(0)

  // Somebody works on it elsewhere, after this client has lost its last edits.
  await page.route('**/caster/update', route => route.abort())
  await onCanvas(page, '.ProseMirror').first().click()
  await page.keyboard.type('Waves')
  await button(page, '保存').click()
  await page.getByText('保存失败，稍后将自动重试').waitFor()
  await client.kill()
  // Builds on the slide as the service has it now and changes just the background, which later
  // tells this version from the restored one.
  const [slide] = (await savedScheme(teacher, scheme.liveCasterId)).slides
  const background = { type: 'solid', color: '#123456' } as const
  await teacher.post('/api/v3/live/caster/update', { ...scheme, slides: [{ ...slide!, background }] })
  await client.start()
  page = await open()
  await page.getByText('现在的内容会另存为一份副本').waitFor()
  await button(page, '恢复').click()
  await expect.poll(saved).toContain('Waves')
  // The list is read once, so the copy must exist by the time the original holds the restored
  // text. Neither version is lost: the original gets "Waves" and the copy keeps the new
  // background.
  const { data: schemes } = await teacher.get<ProgramSummary[]>('/api/v3/live/caster/list')
  const copy = schemes.find(({ title }) => title.endsWith('副本'))!
  expect((await savedScheme(teacher, copy.liveCasterId)).slides[0]).toMatchObject({ background })
})
