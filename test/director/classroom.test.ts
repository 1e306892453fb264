/*
 * Drives the director window by mouse and keyboard, first to link a class and place its guests on
 * frames, then to preview, use and edit a business card. Each test prepares a scheme through the
 * teacher's calls and waits for the editor before it touches the canvas. Results are checked on
 * the canvas and in the slides that the service hands back. Those reads are polled, because a
 * change reaches the service some time after it shows.
 */
import type { Page } from 'playwright-core'
import { expect, it } from '../support/fixtures'
import { createScheme, openDirector, savedScheme } from './director'
import { editorReady } from './editor'
import { addGuests, classroomIdOf } from './on-air'

const caster = '/api/v3/live/caster'
/**
 * Serves as a person's name. If a view took it for HTML, the tags would vanish from the visible
 * text and the exact text lookups below would find nothing.
 */
const markup = '<b>x</b>'
/**
 * Matches the address without a query, as used for saving a card. Requests that carry a query do
 * not end this way and are caught by the pattern with the question mark instead.
 */
const isCard = (url: string) => url.endsWith(`${caster}/business-card`)

/**
 * The locators are looked up anew at each use, so they stay valid after another slide is shown.
 * Slide positions count from 0.
 */
function editorParts(page: Page) {
  const canvas = page.locator('.director-editor-canvas')
  return {
    canvas,
    frames: (use: 'user' | 'share') => canvas.locator(`[data-use="${use}"]`),
    entry: (name: string) => page.locator('.member-entry', { hasText: name }),
    showSlide: (position: number) => page.locator('.slide-entry .title').nth(position).click(),
  }
}

it('links a class, chooses guests, drags them onto frames, and clears the frames on unlinking', async ({
  signedIn: client,
  school,
}) => {
  const { button } = client
  await school.control('rename', { person: '王梓涵', name: markup })
  const teacher = await school.phoneOf('林晓燕')
  // A share frame, and a user frame with a card panel.
  const scheme = await createScheme(teacher, { slides: layouts => [layouts[3]!] })
  const page = await openDirector(client, scheme)
  await editorReady(page)
  const { canvas, frames, entry } = editorParts(page)

  await button('关联班级', page).click()
  const picker = page.getByRole('dialog', { name: '选择关联班级' })
  // The dialog fills in this class by itself once its list has loaded, so the test confirms
  // without choosing.
  await expect.poll(() => picker.getByRole('combobox', { name: '班级' }).inputValue()).toBe('2024级1班')
  await button('关联班级', picker).click()
  await page.getByRole('region', { name: '主讲老师' }).getByText('林晓燕').waitFor()

  await button('添加', page).click()
  const choice = page.getByRole('dialog', { name: '添加嘉宾' })
  for (const name of [markup, '李沐阳', '陈志远']) await choice.getByRole('checkbox', { name }).click()
  // The first attempt fails. The second click follows without ticking anybody again, so the dialog
  // has to stay open and keep its three choices.
  await school.fail(`${caster}/add-guest`, { status: 500 })
  await button('添加', choice).click()
  await expect.poll(() => client.requests(`${caster}/add-guest`)).toHaveLength(1)
  await button('添加', choice).click()
  await entry(markup).waitFor()

  const share = page.locator('.drag-item', { hasText: '共享窗口' })
  await share.dragTo(frames('user'))
  await page.getByText('本窗口仅支持展示嘉宾视频画面').waitFor()
  await entry('李沐阳').locator('.drag-item').dragTo(frames('user'))
  await canvas.getByText('李沐阳', { exact: true }).waitFor()
  await entry('李沐阳').locator('.drag-item').dragTo(frames('share'))
  await page.getByText('该用户或窗口已在页面中，不可重复添加').waitFor()
  await share.dragTo(frames('share'))
  await canvas.getByText('共享窗口画面').waitFor()
  // The frame already holds another guest, whom this drop replaces. The two bound frames counted
  // below are therefore this one and the share frame.
  await entry(markup).locator('.drag-item').dragTo(frames('user'))
  await canvas.getByText(`${markup}的视频画面`).waitFor()
  await canvas.getByText(markup, { exact: true }).waitFor()

  const boundFrames = async () =>
    (await savedScheme(teacher, scheme.liveCasterId)).slides[0]!.shapes.filter(({ tags }) => tags).length
  await button('保存', page).click()
  await expect.poll(boundFrames).toBe(2)

  // A teacher of the class is a guest for good.
  await button('删除', page.locator('.director-classroom')).click()
  const removal = page.getByRole('dialog', { name: '删除嘉宾' })
  await expect.poll(() => removal.getByRole('checkbox').allInnerTexts()).toEqual(['全选', markup, '李沐阳'])
  await removal.getByRole('checkbox', { name: '李沐阳' }).click()
  // Holds the removal request until the dialog has been closed, to show that the guest still
  // leaves the list when the answer comes after that.
  await page.route('**/caster/remove-guest', async route => {
    await button('关闭', removal).click()
    await route.continue()
  })
  await button('删除', removal).click()
  await entry('李沐阳').waitFor({ state: 'detached' })

  await button('高等数学—2024级1班', page).hover()
  await button('解除关联', page).click()
  await button('确定', page).click()
  await button('关联使用班级', page).waitFor()
  await canvas.getByText('姓名', { exact: true }).waitFor()
  // Nobody presses the save button after unlinking, so the cleared frames have to reach the
  // service without it.
  await expect.poll(boundFrames).toBe(0)
})

it('previews and uses a business card, and shows a saved one on every slide', async ({
  signedIn: client,
  school,
}) => {
  const { button } = client
  const teacher = await school.phoneOf('林晓燕')
  const scheme = await createScheme(teacher, {
    classroomId: await classroomIdOf(teacher),
    // Two frames with card panels, then one, then none.
    slides: layouts => [layouts[4]!, layouts[3]!, layouts[6]!],
  })
  await addGuests(teacher, scheme, ['王梓涵', '李沐阳'])
  const page = await openDirector(client, scheme)
  await editorReady(page)
  const { canvas, frames, entry, showSlide } = editorParts(page)
  const caption = (text: string) => canvas.getByText(text, { exact: true })
  const preview = (name: string) => button('预览', entry(name)).click()

  // A second preview takes the first one's place, and another slide ends it.
  await preview('李沐阳')
  await caption('李沐阳').waitFor()
  await preview('王梓涵')
  await caption('王梓涵').waitFor()
  expect(await canvas.innerText()).not.toContain('李沐阳')
  await showSlide(2)
  await page.locator('.preview-bar').waitFor({ state: 'detached' })
  await preview('王梓涵')
  await page.getByText('当前页面中无多余名片窗口').waitFor()
  await showSlide(0)
  // Both panels show the placeholder again, so the ended preview has left nothing on the slide.
  await expect.poll(() => caption('姓名').count()).toBe(2)

  // A card that arrives late fills the slide that asked for it.
  let release!: () => void
  const released = new Promise<void>(resolve => (release = resolve))
  // Keeps the card's request waiting until release is called. The promise stays resolved
  // afterwards, so later requests pass at once.
  await page.route(/business-card\?/, route => released.then(() => route.continue()))
  await preview('王梓涵')
  await button('使用', page).click()
  await page.locator('.preview-bar').waitFor({ state: 'detached' })
  await showSlide(1)
  // The share frame shows that the second slide is on the canvas. Releasing the card earlier would
  // not test a change of slide.
  await expect.poll(() => frames('share').count()).toBe(1)
  release()
  await page.locator('.slide-entry').first().getByText('王梓涵', { exact: true }).waitFor()
  expect(await canvas.innerText()).not.toContain('王梓涵')

  await entry('王梓涵').locator('.drag-item').dragTo(frames('user'))
  await caption('王梓涵').waitFor()
  await preview('王梓涵')
  await page.getByText('该用户已在页面中，不支持预览').waitFor()

  await button('名片', entry('王梓涵')).click()
  const form = page.getByRole('form', { name: '编辑名片' })
  await form.getByLabel('姓名', { exact: true }).fill(markup)
  await form.getByLabel('学校/机构').fill('A & B')
  await button('保存', form).click()
  await form.waitFor({ state: 'detached' })
  await caption(markup).waitFor()
  await caption('A & B').waitFor()
  const savedTexts = async () =>
    (await savedScheme(teacher, scheme.liveCasterId)).slides.map(slide => JSON.stringify(slide))
  // The first two slides hold this guest, one through the used card and one through the drag; the
  // third has no card panel. The ampersand and the angle brackets must be escaped exactly once, as
  // a second escaping would break the match.
  await expect
    .poll(async () =>
      (await savedTexts()).map(
        text => text.includes('A &amp; B') && text.includes('&lt;b&gt;x&lt;/b&gt;的视频画面'),
      ),
    )
    .toEqual([true, true, false])

  await button('名片', entry('王梓涵')).click()
  // Wait for the stored value before typing, or its late arrival could overwrite the new text.
  await expect.poll(() => form.getByLabel('学校/机构').inputValue()).toBe('A & B')
  // The scheme's own button saves what is typed here, too.
  await form.getByLabel('学校/机构').fill('C & D')
  const save = button('保存', page.locator('.director-editor-header'))
  // On a slow line the teacher writes on.
  const sent = page.waitForResponse(
    response => response.request().method() === 'POST' && isCard(response.url()),
  )
  // Runs for one save only. The request already carries "C & D" when the field changes to "E & F",
  // so the canvas shows the former while the form stays open with the latter. The second save then
  // sends "E & F" and closes the form.
  await page.route(
    url => isCard(url.href),
    async route => {
      await form.getByLabel('学校/机构').fill('E & F')
      await route.continue()
    },
    { times: 1 },
  )
  await save.click()
  await sent
  await caption('C & D').waitFor()
  expect(await form.getByLabel('学校/机构').inputValue()).toBe('E & F')
  await save.click()
  await form.waitFor({ state: 'detached' })
  await caption('E & F').waitFor()
})
