/*
 * Follows a problem's result page from the first count to its closing, and then the answers that a
 * student's phone submits. Messages pushed into the lesson open and close the result as other
 * clients would, and the route tells whether the teacher is on the result or back on the slide.
 * Figures on screen are compared with the service's own histogram.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { slideNumbers } from '../support/addin'
import { expect, it } from '../support/fixtures'
import { sendProblem } from '../support/problems'

it('follows the class, reveals the answer and shares the page as a picture', async ({
  inShow,
  school,
  rig,
}) => {
  const { page, button, lessonId, inviteCode } = inShow
  const { phone } = await school.checkIn('陈志远', inviteCode)
  // With this setting off the answer stays hidden at first: no discs are shown, and A and C appear
  // after 显示答案 is chosen.
  await phone.post('/api/v3/user/update-config', { problem_show_answer: false })
  await school.control('class', { students: 30, lessonId, behaviours: ['answering'], answerWithin: 3000 })
  const problemId = await sendProblem(inShow, slideNumbers.multipleChoice)
  await button('作答情况').click()
  // The histogram is fetched after the last of the thirty answers, since counts read earlier would
  // soon differ from the page.
  await page.getByText('已提交:30/30').waitFor()
  const { data } = await phone.get<{ correctCount: number; graph: { count: number }[] }>(
    `/api/v3/lesson/problem/histogram?problem_id=${problemId}`,
  )
  // The page shows the number of correct answers first and then one number for each option. They
  // become strings because `allInnerTexts` returns text.
  const counts = [data.correctCount, ...data.graph.map(({ count }) => count)].map(String)
  await expect.poll(() => page.locator('.bar-row .count b').allInnerTexts()).toEqual(counts)

  await page.keyboard.press('Enter')
  await button('显示答案').waitFor()
  expect(await page.locator('.disc').count()).toBe(0)
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('Enter')
  await expect.poll(() => page.locator('.disc').allInnerTexts()).toEqual(['A', 'C'])

  const student = await rig.phone('Priya Nair', { join: inviteCode })
  await button('发送全班').click()
  await button('已发全班').waitFor()
  const { url } = (await inShow.requests('/api/v3/lesson/share/screenshot'))[0]!.body as { url: string }
  // The picture is found by the path of its address alone, so another host or a query in the
  // phone's link does not matter.
  const picture = student.locator(`img[src*="${new URL(url).pathname}"]`)
  // An image that has not loaded has a natural width of 0, hence the poll. The final width shows
  // that the whole width of the page was shared.
  await expect
    .poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth))
    .toBe(await page.evaluate(() => innerWidth))

  await page.reload()
  await expect.poll(inShow.route).toMatch(/^#\/teacher/)
})

it('closes a result on its own echo, without a connection, or with its slide', async ({ inShow, school }) => {
  const { page, button, addin, lessonId, route } = inShow
  const problemid = await sendProblem(inShow, slideNumbers.fillBlank)
  // Blanks are counted from 0 in the message and from 1 on the tabs, so blank 1 selects 填空2.
  await school.push(lessonId, { op: 'postproblemresult', problemid, showresult: true, blank: 1 })
  await page.getByRole('tab', { name: '填空2', selected: true }).waitFor()

  await school.push(lessonId, { op: 'closeproblemresult', problemid: 'another' })
  // Nothing should happen here, and a poll would pass at once. The pause gives a wrong reaction
  // time to show.
  await sleep(700)
  expect(route()).toContain('objectiveresult')
  const echo = () => school.push(lessonId, { op: 'closeproblemresult', problemid })
  // The second echo may arrive when the result is already closing, and it must not lead on to a
  // page beyond the teacher's.
  await Promise.all([echo(), echo()])
  await expect.poll(route).toMatch(/^#\/teacher/)

  // Swallows the closing message, so its echo can never arrive and the result has to close without
  // it. The change to the prototype also reaches sockets that are already open. The original
  // `send` is kept beforehand, or the new one would call itself.
  await page.evaluate(() => {
    const { send } = WebSocket.prototype
    WebSocket.prototype.send = function (frame) {
      if (!(frame as string).includes('closeproblemresult')) send.call(this, frame)
    }
  })
  await button('作答情况').click()
  await button('关闭', page.locator('.result-frame')).click()
  await expect.poll(route).toMatch(/^#\/teacher/)

  await button('作答情况').click()
  await page.getByRole('tab', { name: '全部', selected: true }).waitFor()
  // The result belongs to the slide before, so the turn alone must close it.
  await addin.goTo(slideNumbers.vote)
  await expect.poll(route).toMatch(/^#\/teacher/)

  // The phone opens a result over the time chooser, which is for another slide by the time it closes.
  await button('发送题目').click()
  await button('发送').waitFor()
  await sleep(2000)
  await school.push(lessonId, { op: 'postproblemresult', problemid, showresult: true })
  await page.getByRole('tab', { name: '全部', selected: true }).waitFor()
  await addin.goTo(slideNumbers.singleChoice)
  await expect.poll(route).toMatch(/^#\/teacher/)

  await button('发送题目').click()
  await button('发送').waitFor()
  // Another client closes the time chooser here. The client must leave it and report back with
  // `closedmask` of the same type.
  await school.push(lessonId, { op: 'closemask', type: 'post' })
  await expect.poll(route).toMatch(/^#\/teacher/)
  await expect
    .poll(() => school.received())
    .toContainEqual(expect.objectContaining({ op: 'closedmask', type: 'post' }))
})

it('takes an answer of every type from the phone', async ({ inShow, rig }) => {
  const phone = await rig.phone('Priya Nair', { join: inShow.inviteCode })
  // Taps are option positions from 0. In the single choice the second tap replaces the first, so 0
  // and 1 give B; in the multiple choice 2 and 0 give A and C in order. One blank is filled and
  // the other is sent empty, and spaces around the short answer are cut off.
  const answers = [
    { slide: slideNumbers.singleChoice, title: '单选题', taps: [0, 1], result: ['B'] },
    { slide: slideNumbers.multipleChoice, title: '多选题', taps: [2, 0], result: ['A', 'C'] },
    { slide: slideNumbers.vote, title: '投票', taps: [0], result: ['A'] },
    { slide: slideNumbers.fillBlank, title: '填空题', text: '0.5', result: ['0.5', ''] },
    { slide: slideNumbers.shortAnswer, title: '主观题', text: ' 钟摆 ', result: { content: '钟摆' } },
  ]
  for (const { slide, title, taps = [], text } of answers) {
    await sendProblem(inShow, slide)
    const card = phone.locator('form.problem', { has: phone.getByText(title, { exact: true }) })
    for (const n of taps) await card.locator('.option').nth(n).click()
    if (text) await card.getByRole('textbox').first().fill(text)
    await card.getByRole('button', { name: '提交' }).click()
    await card.getByText('已提交').waitFor()
  }
  const submitted = await inShow.requests('/api/v3/lesson/problem/answer')
  // The problems are answered one after another, so the log has the same order as the table and
  // the two can be compared entry by entry.
  expect(submitted).toMatchObject(answers.map(({ result }) => ({ body: { result } })))
})
