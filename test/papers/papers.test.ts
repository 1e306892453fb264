/*
 * Drives the paper list, where a teacher publishes and collects quizzes, first by mouse and then
 * by keys alone, and checks what is on screen once a quiz result closes. The tests act through the
 * page and script the service through `school`: `control` sets up a simulated class, `fail` makes
 * a path refuse, and `push` sends a message into the lesson.
 */
import { slideNumbers } from '../support/addin'
import type { ClientUnderTest } from '../support/client'
import { expect, it } from '../support/fixtures'
import { sendProblem } from '../support/problems'

async function openPaperList({ page, open }: ClientUnderTest): Promise<void> {
  await open('/paperlist')
  await page.getByText('力学随堂测验').waitFor()
}

it('publishes a paper, fills its ring, collects it and shares the result', async ({
  inShow,
  rig,
  school,
}) => {
  const { page, button, route, lessonId, inviteCode } = inShow
  await school.control('class', { lessonId, students: 12, behaviours: ['takingQuizzes'], answerWithin: 2000 })
  const student = await rig.phone('Priya Nair', { join: inviteCode })
  await openPaperList(inShow)
  await page.getByText('力学随堂测验').click()
  await button('确认').click()
  await page.getByText('发送成功').waitFor()

  // The next paper must ask again, although the notice's time has not run out.
  await button('返回').click()
  await page.getByText('课堂反馈问卷').click()
  await page.getByText('确认发送试卷“课堂反馈问卷”').waitFor()
  await button('返回').click()

  await student.getByText('开始答题').click()
  await student.getByLabel('牛顿').check()
  await student.getByText('交卷', { exact: true }).click()
  await student.getByText('得分 13').waitFor()

  // The card's text must end in a time such as 09:41, and the title is then looked up inside that
  // card alone.
  await page
    .locator('.list-card', { hasText: /\d\d:\d\d\s*$/ })
    .getByText('力学随堂测验')
    .click()
  // The class answers over two seconds, so the cells are polled. The text matches as a part, which
  // lets a cell count whatever score stands before the total.
  await expect.poll(() => page.locator('.score-ring td', { hasText: '/ 13' }).count()).toBe(5)

  await school.fail('/api/v3/lesson/quiz/finish', { code: 500 })
  await button('收卷').click()
  await button('确认').click()
  // The refused request has to be in the log before 确认 is clicked again, so that the second click
  // is a new attempt.
  await expect.poll(() => inShow.requests('/api/v3/lesson/quiz/finish')).toHaveLength(1)
  await button('确认').click()
  await button('发送全班').click()
  await page.getByText('发送成功').waitFor()
  expect(await button('发送全班').isDisabled()).toBe(true)

  // This message names another quiz, so the result must stay open: the next steps still use its
  // buttons.
  await school.push(lessonId, { op: 'closequizresult', quizid: 'another' })
  await button('缩小').click()
  await page.locator('.score-bars').waitFor()
  await button('关闭', page.locator('.quiz-result')).click()
  await expect.poll(route).toContain('#/teacher?')
})

it('works by keys alone: folders, a failed publish, and a paper of polls', async ({ inShow, school }) => {
  const { page, route, lessonId, addin } = inShow
  await school.control('class', { lessonId, students: 2, behaviours: ['takingQuizzes'], answerWithin: 100 })
  await openPaperList(inShow)
  // Presses the keys one after another and then waits for the text that shows the last one worked.
  // Several elements may hold that text, hence `first()`.
  async function press(keys: string, expected: string): Promise<void> {
    for (const key of keys.split(' ')) await page.keyboard.press(key)
    await page.getByText(expected).first().waitFor()
  }

  await press('ArrowDown Enter', '没有可以发布的试卷了')
  await press('Enter', '单元测验')
  await school.fail('/api/v3/lesson/quiz/publish', { code: 500 })
  await press('ArrowUp Enter', '确认发送试卷“课堂反馈问卷”')
  await press('Enter', '发送失败！')
  await page.keyboard.press('Enter')
  // Until the dialog has gone, the next Enter could still land in it instead of in the list.
  await page.getByRole('alertdialog').waitFor({ state: 'detached' })
  await press('Enter', '确认发送试卷')
  await press('Enter', '发送成功')
  await page.getByRole('alertdialog').waitFor({ state: 'detached' })

  await press('Enter', '全部投票题')
  await addin.goTo(2)
  await expect.poll(route).toContain('#/teacher?')
})

it("returns to a problem's small result, under which the keys still turn the slides", async ({
  inShow,
  school,
}) => {
  const { page, button, lessonId, addin } = inShow
  await sendProblem(inShow, slideNumbers.singleChoice)
  await button('作答情况').click()
  const card = page.locator('.result-frame.small')
  await card.waitFor()

  await school.push(lessonId, { op: 'postquizresult', quizid: 1 })
  // The quiz result came over the problem's small result, so closing it must uncover the card, and
  // the arrow key must still reach the add-in as `next`.
  await button('关闭', page.locator('.quiz-result')).click()
  await card.waitFor()
  await page.keyboard.press('ArrowDown')
  await expect.poll(() => addin.received('next')).toHaveLength(1)
})
