/*
 * Drives a live lesson from several sides at once and checks what the teacher's page makes of a
 * problem's analysis. In the first test a joined phone asks for the analysis, the add-in changes
 * slides and the page's route shows whether the view has closed. The second writes a made-up
 * problem into the page's store, then lets the school server push the remark for the same id.
 */
import { danmuwndStates } from '@/shared/constants'
import { slideNumbers } from '../support/addin'
import { expect, it } from '../support/fixtures'
import { dispatchInPage } from '../support/page-store'
import { sendProblem } from '../support/problems'

it("opens from the teacher's phone, goes to the class once, and closes with the slide", async ({
  inShow,
  rig,
  school,
}) => {
  const { page, button, route, addin, inviteCode } = inShow
  const remote = await rig.phone('陈志远', { join: inviteCode })
  const student = await rig.phone('Priya Nair', { join: inviteCode })
  await addin.goTo(slideNumbers.singleChoice)

  await remote.getByText('投屏答案解析').click()
  await page.getByText('正确答案: B').waitFor()
  await page.getByText('所以速度最大').waitFor()
  await button('发送全班').dblclick({ force: true })
  await student.locator('.shared-analysis', { hasText: '正确答案: B' }).waitFor()
  expect(JSON.stringify(await school.log()).match(/"op":"sendremark"/g)).toHaveLength(1)

  await addin.goTo(slideNumbers.multipleChoice)
  await expect.poll(route).toContain('#/teacher?')

  // A result below the analysis closes too.
  const prob = await sendProblem(inShow, slideNumbers.singleChoice)
  await button('作答情况').click()
  await page.locator('.result-frame').waitFor()
  // The result must have reached the server before the remark is pushed, so that the analysis
  // opens on top of it.
  await expect.poll(async () => JSON.stringify(await school.log())).toContain('postproblemresult')
  await school.push(inShow.lessonId, { op: 'showproblemremark', prob })
  await page.getByText('所以速度最大').waitFor()
  await addin.goTo(slideNumbers.multipleChoice)
  await expect.poll(route).toContain('#/teacher?')
})

it("enlarges a remark's picture, and lets no markup make the page a drag region", async ({
  inLesson,
  school,
}) => {
  // Two ways to ask for a drag region: an inline style and a class name.
  const html = '<b style="-webkit-app-region: drag">a</b><b class="draggable">b</b>'
  const picture = {
    url: 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg"/>',
    width: 90,
    height: 90,
  }
  const shapes = [{ paragraphs: [{ lines: [{ html }] }] }, picture]
  const problem = { problemId: '1', remarkRich: { shapes } }
  await dispatchInPage(inLesson, 'setPresentation', { slides: [{ id: '1', problem }] })
  await school.push(inLesson.lessonId, { op: 'showproblemremark', prob: '1' })

  const boxes = inLesson.page.locator('.rich-remark b')
  // evaluateAll doesn't wait for elements, and an empty list would satisfy the check below.
  await expect.poll(() => boxes.count()).toBe(2)
  const regions = boxes.evaluateAll(all =>
    all.map(box => getComputedStyle(box).getPropertyValue('app-region')),
  )
  expect(await regions).not.toContain('drag')
  // Beside the danmu panel its close button must be in reach, too.
  await dispatchInPage(inLesson, 'setDanmuWindowStatus', danmuwndStates.OPENED)
  // The panel has to be there before the picture is enlarged, or the close button would be tried
  // without it.
  await inLesson.page.locator('.lesson-danmus').waitFor()
  await inLesson.button('放大', inLesson.page.locator('.rich-remark')).click()
  const preview = inLesson.page.locator('.preview')
  await inLesson.button('关闭', preview).click()
  await preview.waitFor({ state: 'detached' })
})
