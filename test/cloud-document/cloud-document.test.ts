/*
 * Drives the client through lessons whose slides come from a cloud document, shown in an embedded
 * page that holds both the picker and the editor. The school fixture stands for the service:
 * `push` sends the page show commands such as `next` or `navtoslide`, `received` lists what came
 * back, and `fail` delays a reply. Results are checked from the other end, mainly by the slides a
 * visitor's phone fetches, because the client passes document edits on to the class. That takes
 * time, so most checks poll.
 */
import type { Presentation } from '@/shared/records/presentation'
import { useTile } from '../support/actions-bar'
import type { ClientUnderTest } from '../support/client'
import { openCloudPicker } from '../support/cloud-document'
import { expect, it } from '../support/fixtures'
import { enterLesson } from '../support/lesson'
import { cameraArgs } from '../support/media'
import { startMeeting } from '../support/meeting'
import { stateInPage } from '../support/page-store'
import type { Visitor } from '../support/school'
import { showPdf } from '../support/slides'

/** The lesson's presentation as this visitor's phone gets it. */
async function slidesOn({ phone }: Visitor, client: ClientUnderTest) {
  // The id is read again at each call, so a poll follows the lesson when it moves to another
  // presentation.
  const { presentation } = (await client.state())['lesson'] as { presentation?: string }
  const { data } = await phone.get<Presentation | null>(
    `/api/v3/lesson/presentation/fetch?presentation_id=${presentation}`,
  )
  // A reply without data counts as no slides, so a poll that asks too early tries again instead of
  // throwing.
  return data?.slides ?? []
}

/** The page names a picture by the document's id of its slide. */
const documentIds = (slides: Presentation['slides']) =>
  slides.map(({ cover }) => /\/(\d+)-/.exec(cover ?? '')?.[1])

it('shows a cloud presentation, sends its problem, and keeps the phones equal to its edits', async ({
  inLesson,
  school,
}) => {
  const { page, lessonId, inviteCode } = inLesson
  const student = await school.checkIn('Priya Nair', inviteCode)
  const line = await student.connect('student')
  const onPhone = () => slidesOn(student, inLesson)
  const shows = (position: string) => page.locator('.page-number').getByText(position).waitFor()
  const cloud = await openCloudPicker(inLesson)

  // A spreadsheet is refused with a message, and the picker has to stay usable for the
  // presentation chosen next.
  await cloud.getByText('平时成绩.xlsx').click()
  await page.getByText('仅支持PPT类型开课').waitFor()
  await cloud.getByText('光的干涉.pptx').click()
  await page.locator('.teacher-index.lesson-qr').waitFor()
  // The ids stand in the order of the slides, so this list checks order as well as content. Later
  // lists in this test differ from it by the edits made in between.
  await expect
    .poll(async () => documentIds(await onPhone()))
    .toEqual(['256', '257', '258', '259', '260', '261'])

  // Slide 2 has three build steps. A click into the page must not take the keys away.
  await school.push(lessonId, { op: 'tryshowpresentation' })
  // The page number is awaited before the click, since a click on the slide counts as a step
  // forward and needs a running show.
  await shows('1/6')
  await cloud.locator('.showing .slide').click()
  await shows('2/6')
  await expect.poll(() => page.evaluate('document.activeElement.className')).toContain('lesson-wps')
  // The first three of these use up the build steps of slide 2, and the fourth turns to slide 3.
  // With build steps ignored, the same four would have ended on slide 6.
  for (let n = 0; n < 4; n++) await school.push(lessonId, { op: 'next' })
  await shows('3/6')
  // Some message must have reported slide 2 with a total of 3, the build steps gone through above.
  // Its place in the log doesn't matter, as later messages follow it.
  const built = { op: 'slidenav', to: 2, step: -1, total: 3 }
  expect(await school.received()).toContainEqual(expect.objectContaining(built))
  // The key goes to whatever has the focus, so this step relies on the focus having stayed on the
  // `lesson-wps` element after the click.
  await page.keyboard.press('ArrowRight')
  await shows('4/6')

  // A drag that leads over the page.
  const bar = page.locator('.actions-bar')
  const { x, y } = (await bar.locator('.handle').boundingBox())!
  await page.mouse.move(x + 10, y + 10)
  await page.mouse.down()
  // The drag starts 10 px inside the handle and ends at x - 200, y - 400. The points between lie
  // far apart, so the bar has to follow even when the pointer is over the embedded page, which
  // would otherwise take the mouse events for itself.
  for (let step = 1; step <= 4; step++) await page.mouse.move(x - 50 * step, y - 100 * step)
  await page.mouse.up()
  await expect.poll(async () => (await bar.boundingBox())!.y).toBeLessThan(y - 350)

  await inLesson.button('发送题目').click()
  await inLesson.button('不限时').click()
  await inLesson.button('发送').click()
  // Index 3 is slide 4, the one on the projector, whose document id is 259.
  const asked = (await onPhone())[3]!
  expect(asked.problem).toMatchObject({
    problemType: 1,
    score: 230,
    body: '增大双缝间距，条纹间距将如何变化？',
  })
  // The message to the student must name the same id as the slide fetched by the phone, or the
  // phone could not tell which question was opened.
  expect(await line.next('unlockproblem')).toMatchObject({ problem: { prob: asked.id } })
  await inLesson.button('作答情况').waitFor()

  // Three edits in the show, all while the service still works on the first.
  await school.fail('/api/v3/lesson/presentation/change', { delayMs: 800 })
  // The three clicks run in one script inside the frame, so no reply can come between them.
  // Separate clicks from the test could let the first edit finish before the second begins.
  await cloud.locator('.tools').evaluate(tools => {
    const [insert, remove, up] = tools.querySelectorAll('button')
    // The toolbar holds insert, remove and up in this order, but the clicks go insert, up, remove.
    for (const button of [insert, up, remove]) button!.click()
  })
  // Taken together the edits put 298 where 259 was. Had the phones stopped at the first edit, they
  // would have seven slides instead of six.
  await expect
    .poll(async () => documentIds(await onPhone()))
    .toEqual(['256', '257', '258', '298', '260', '261'])
  // The class stays on the slide, and the teacher in the editor after the show.
  expect(await page.locator('.teacher-index.lessoning').count()).toBe(1)

  // The end screen, then the editor.
  await school.push(lessonId, { op: 'navtoslide', to: 6 })
  // Slide 6 is the last one, so the `next` after it leads to the end screen and not to another
  // slide. A click there leaves the show, and the button for starting it comes back.
  await shows('6/6')
  await school.push(lessonId, { op: 'next' })
  await page.getByText('放映结束，再按一次退出').click()
  await inLesson.button('全屏放映').waitFor()
  // A show that the teacher ends as it begins.
  const ended = async () => (await school.received()).filter(({ op }) => op === 'showfinished').length
  // The shows before this one have reported their ends too, so only the difference counts.
  const before = await ended()
  // Both messages are posted in one script, straight to the controller's frame, so that the end
  // follows the start without a pause. Two calls of `school.push` would leave time for the show to
  // open.
  await page.evaluate(`for (const op of ['tryshowpresentation', 'endshow'])
    document.querySelector('#wpscontroller').contentWindow.postMessage({ from: 'desktop', op }, '*')`)
  await expect.poll(ended).toBe(before + 1)
  await inLesson.button('全屏放映').waitFor()
  // Moving up outside the show swaps the last two slides: 260, 261 becomes 261, 260.
  await cloud.getByRole('button', { name: '上移' }).click()
  await expect
    .poll(async () => documentIds(await onPhone()))
    .toEqual(['256', '257', '258', '298', '261', '260'])
  // Editing after the show must not bring the class back into it.
  expect(await page.locator('.teacher-index.lesson-quit').count()).toBe(1)

  // An edited slide comes as SVG, and the client uploads its picture.
  await cloud.getByLabel('标题').click()
  await cloud.getByLabel('标题').fill('再举一例')
  await cloud.getByLabel('标题').press('Enter')
  // Index 5 is the last of the six slides. Picture and question are matched in one object, so both
  // must be right in the same reply.
  await expect
    .poll(async () => (await onPhone())[5])
    .toMatchObject({ cover: expect.stringContaining('/slide/'), problem: { body: '再举一例' } })

  await page.locator('.lesson-wps header').getByRole('button', { name: '关闭' }).click()
  await page.locator('.lesson-wps').waitFor({ state: 'detached' })
})

it('takes the class along when an edit in the show brings another slide to the projector', async ({
  inLesson,
  rig,
  school,
}) => {
  // Two kinds of student take part: a phone, judged by the picture it displays, and a student's
  // client, judged by the slide in its store.
  const { page, lessonId, inviteCode } = inLesson
  const phone = await rig.phone('王梓涵', { join: inviteCode })
  const student = await rig.asStudent({ as: '李沐阳' })
  const cloud = await openCloudPicker(inLesson)
  await cloud.getByText('光的干涉.pptx').click()
  await page.locator('.teacher-index.lesson-qr').waitFor()
  await school.push(lessonId, { op: 'tryshowpresentation' })
  await page.locator('.page-number').getByText('1/6').waitFor()
  await school.push(lessonId, { op: 'navtoslide', to: 4 })
  // The pattern is the one `documentIds` reads, a slash, the id and a hyphen, so 259 can't match a
  // part of a longer number.
  const onPhone = (documentId: number) => phone.locator(`.slide img[src*="/${documentId}-"]`).waitFor()
  await onPhone(259)
  await inLesson.button('发送题目').waitFor()

  // The click is made by the button itself inside the frame, which skips Playwright's checks that
  // the button is visible and not covered.
  const remove = () =>
    cloud.getByRole('button', { name: '删除' }).evaluate((button: HTMLElement) => button.click())
  // The show is at position 4 of 256 to 261. Removing 259 moves 260 into that position, and
  // removing 260 moves 261 there, so the projector changes slides without any navigation command.
  await remove()
  await onPhone(260)
  await remove()
  await onPhone(261)
  // The button for sending a question was there with slide 259 and has to go once 261, a slide
  // without one, is shown.
  await inLesson.button('发送题目').waitFor({ state: 'detached' })
  await expect
    .poll(() => stateInPage(student, 'student.currSlide'))
    .toMatchObject({ src: expect.stringContaining('/261-') })
})

it('goes on with a document that is opened again after another or a restart, with its sent question', async ({
  inLesson,
  school,
}) => {
  const { button, lessonId } = inLesson
  await openCloudPicker(inLesson)
  const shows = (position: string) => inLesson.page.locator('.page-number').getByText(position).waitFor()
  // Picks a file in the open picker, waits until the lesson is ready for it and starts the show.
  // The caller checks the page number, because the show may begin at a later slide than the first.
  async function show(file: string): Promise<void> {
    await inLesson.page.frameLocator('#wpscontroller').getByText(file).click()
    await inLesson.page.locator('.teacher-index.lesson-qr').waitFor()
    await school.push(lessonId, { op: 'tryshowpresentation' })
  }

  await show('光的干涉.pptx')
  await shows('1/6')
  // Leaving the first slide matters: a document that merely starts anew would show 1/6 and could
  // not pass for one that goes on at 4/6.
  await school.push(lessonId, { op: 'navtoslide', to: 4 })
  await shows('4/6')
  await button('发送题目').click()
  await button('不限时').click()
  await button('发送').click()
  await button('收题').waitFor()

  await useTile(inLesson, '课件', '金山文档')
  await show('期末复习.pptx')
  await shows('1/36')
  await useTile(inLesson, '课件', '金山文档')
  await show('光的干涉.pptx')
  // No command has moved this show, so the 4 can come only from the place where the document was
  // left.
  await shows('4/6')

  // The client is killed, not closed in the usual way, so the place and the sent question must
  // survive without an orderly shutdown.
  await inLesson.kill()
  await inLesson.start()
  await enterLesson(inLesson)
  await useTile(inLesson, '课件', '金山文档')
  await show('光的干涉.pptx')
  await shows('4/6')
  // The question sent before the restart is still open, and ending it now must work from the new
  // process.
  await button('收题').click()
  await inLesson.page.getByText('作答结束').waitFor()
  // `show` ran four times with two different documents, so opening one again must reuse its
  // presentation and not create a third.
  expect(await inLesson.requests('/api/v3/lesson/presentation/new')).toHaveLength(2)
})

it('replaces a PDF in a meeting, listens to its own page only, and goes on to a long second file', async ({
  rig,
  school,
}) => {
  // No meeting starts without a microphone.
  const inLesson = await rig.inLesson({ args: await cameraArgs('red') })
  const { page, lessonId, inviteCode } = inLesson
  const student = await school.checkIn('Priya Nair', inviteCode)
  await startMeeting(inLesson, school, 3)
  // The participants' row belongs to the waiting room. It would cover the slides.
  const row = page.locator('.meeting-checkin')
  const floatingBar = page.locator('.meeting-floating')
  await showPdf(inLesson)
  // The PDF's show is ended first, so that the picker is opened and closed while the class is
  // outside a show.
  await school.push(lessonId, { op: 'endshow' })
  await page.locator('.teacher-index.lesson-quit').waitFor()
  const cloud = await openCloudPicker(inLesson)
  await inLesson.button('关闭', page.locator('.lesson-wps')).click()
  await page.locator('.lesson-wps').waitFor({ state: 'detached' })
  await floatingBar.waitFor()

  // With the cloud window closed, the same commands must drive the PDF again, up to its second
  // page.
  await school.push(lessonId, { op: 'tryshowpresentation' })
  await page.locator('.teacher-index.lessoning').waitFor()
  await school.push(lessonId, { op: 'navtoslide', to: 2 })
  await page.locator('.page-number').getByText('2/').waitFor()
  await useTile(inLesson, '课件', '金山文档')
  await cloud.getByText('光的干涉.pptx').waitFor()

  // From the window itself and from a second frame of the same origin; `done` arrives after both.
  await page.evaluate(`new Promise(loaded => {
    const src = new URL('/web/', document.querySelector('#wpscontroller').src)
    document.body.append(Object.assign(document.createElement('iframe'), { src, name: 'other', hidden: true, onload: loaded }))
    addEventListener('message', ({ data }) => data === 'done' && (window.done = true))
    postMessage({ from: 'wpsControl', op: 'closed' }, '*')
  })`)
  // The frame is looked up by the name it was given, and the lookup gives null until it is
  // attached.
  await expect.poll(() => page.frame('other')).not.toBeNull()
  // `typeof` gives 'undefined' for a name that doesn't exist, where reading the name itself would
  // throw.
  const bridges = '[typeof $brige, typeof bridge]'
  expect(await page.frame('other')!.evaluate(bridges)).toEqual(['undefined', 'undefined'])
  expect(await page.frame('lumora-bridged')!.evaluate(bridges)).toEqual(['object', 'undefined'])
  // The false `closed` is sent both plain and wrapped under `$brige`. Messages from one frame to
  // one window arrive in order, so `done` proves that the two before it have been delivered.
  await page.frame('other')!.evaluate(`{
    const message = { from: 'wpsControl', op: 'closed' }
    for (const data of [message, { $brige: 'desktop', message }, 'done']) parent.postMessage(data, '*')
  }`)
  await page.waitForFunction(() => 'done' in globalThis)

  // The picker can be clicked only if none of the false messages closed it.
  await cloud.getByText('光的干涉.pptx').click()
  await page.locator('.lesson-content').waitFor({ state: 'detached' })
  await page.locator('.teacher-index.lesson-qr').waitFor()
  await row.waitFor()
  // The class stays on the PDF's last page until the new show begins.
  await expect.poll(async () => (await school.received()).map(({ op }) => op)).toContain('showfinished')
  // The latest slide report is still the PDF's second page: choosing the new document has not
  // moved the class.
  expect((await school.received()).findLast(({ op }) => op === 'slidenav')).toMatchObject({ to: 2 })
  await school.push(lessonId, { op: 'tryshowpresentation' })
  await page.locator('.teacher-index.lessoning').waitFor()
  await floatingBar.waitFor()

  await useTile(inLesson, '课件', '金山文档')
  await cloud.getByText('期末复习.pptx').click()
  // Slides without a cover are left out of the count, so the poll ends when 36 pictures have
  // arrived and not when the list alone has.
  await expect
    .poll(async () => (await slidesOn(student, inLesson)).filter(({ cover }) => cover))
    .toHaveLength(36)
  expect((await slidesOn(student, inLesson))[0]!.problem).toMatchObject({ problemType: 3 })
  await page.locator('.teacher-index.lesson-qr').waitFor()
  await school.push(lessonId, { op: 'tryshowpresentation' })
  await page.locator('.page-number').getByText('1/36').waitFor()
  await school.push(lessonId, { op: 'next' })
  await page.locator('.slide-addin video').waitFor()

  // Signing out leaves the document service's cookies alone.
  const context = page.context()
  await context.addCookies([{ name: 'docs', value: '1', url: 'https://docs.lumora.example/' }])
  await inLesson.send('user-logout')
  // The list must be exactly this one cookie, so the check covers both halves: the client's own
  // cookies are gone and the foreign one is kept.
  await expect.poll(async () => (await context.cookies()).map(({ name }) => name)).toEqual(['docs'])
})
