/*
 * Follows answers from a student's press to the teacher's results, mostly while something goes
 * wrong on the way: a slow or dead line, a wrong clock, the end of the time, a crash or a change
 * of student. The teacher is a second client in the first test and a phone in the others. Routes
 * in the student's page hold or cut two calls, the answer itself and the token request that
 * precedes a picture's upload. What could not be sent waits in a database that `waitingAnswers`
 * reads, and most tests check that list before they let the calls through again.
 */
import { setTimeout } from 'node:timers/promises'
import { deployment } from '@/shared/deployment'
import type { Id } from '@/shared/records/id'
import { CardType } from '@/shared/records/student'
import { slideNumbers } from '../support/addin'
import type { ClientUnderTest } from '../support/client'
import { expect, it } from '../support/fixtures'
import { attendLesson, waitForTimeline } from '../support/lesson'
import { sendProblem } from '../support/problems'
import { openHome } from '../support/sign-in'
import { cardsOf, openCard, openTimeline, presentAsTeacher } from '../support/student'
import { waitFor } from '../support/waiting'

const answerPath = '/api/v3/lesson/problem/answer'
/**
 * The name contains a space, "#" and "?", which would break an address if they went into it
 * unencoded.
 */
const picture = {
  name: '草图 #1?.png',
  mimeType: 'image/png',
  buffer: Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
    'base64',
  ),
}

/**
 * Looks for the card by its problem and not by its place, since several problems can stand in the
 * timeline at once.
 */
const openProblem = (student: ClientUnderTest, id: Id) =>
  openCard(student, card => card.type === CardType.PROBLEM && card.problemID === id)

/**
 * Ends a problem from the teacher's phone. Thanks to the pause, what was pressed just before
 * counts as earlier than the end even if the client's idea of the time is off by a second.
 */
async function collect(
  { phone }: Awaited<ReturnType<typeof presentAsTeacher>>,
  problemId: Id,
): Promise<void> {
  await setTimeout(1000) // the client knows the service's time to about a second
  await phone.post('/api/v3/lesson/problem/finish', { problemId })
}

/** Adds a picture to the answer. Its upload waits until the returned function is called. */
async function addSlowPicture({ page }: ClientUnderTest) {
  // The promise below runs its function at once, so `release` is already the real one when it is
  // returned. The empty function only gives the variable a value until then.
  let release = () => {}
  const held = new Promise<void>(resolve => (release = resolve))
  // One request uses up the route. A picture added later needs its own call of this function and
  // does not hang on the promise of an earlier one.
  await page.route('**/generate_qiniu_token', route => held.then(() => route.continue()), { times: 1 })
  await page.locator('input[type=file]').setInputFiles(picture)
  await page.getByText('正在上传').waitFor()
  return release
}

const clockOf = ({ page }: ClientUnderTest) => page.getByRole('timer')
const chosen = ({ page }: ClientUnderTest) =>
  page.locator('.exercise-page [aria-pressed=true]').allInnerTexts()
/** As JSON. */
const waitingAnswers = ({ page }: ClientUnderTest) =>
  page.evaluate(async () => {
    // Without a version number the database opens as the client has left it, and no upgrade
    // starts.
    const opening = indexedDB.open('WaitingAnswers')
    await new Promise(resolve => (opening.onsuccess = resolve))
    const lists = opening.result.transaction('lists').objectStore('lists')
    const reading = lists.get('answer_problem') as IDBRequest<{ answers: unknown[] } | undefined>
    await new Promise(resolve => (reading.onsuccess = resolve))
    // A connection left open would block the client if it wanted to upgrade or delete the
    // database.
    opening.result.close()
    // A list that was never written reads as "[]", just like one that has been emptied, so waiting
    // for "[]" covers both.
    return JSON.stringify(reading.result?.answers ?? [])
  })

it("answers every type of problem, and the teacher's results show those answers", async ({ rig }) => {
  const teacher = await rig.inShow()
  const student = await rig.asStudent()
  const { page, button } = student
  const bars = async () => (await teacher.page.locator('.bar-row .count b').allInnerTexts()).join(' ')
  // The check comes as a function because it may start only after the button has been pressed.
  const results = async (shown: () => Promise<unknown>) => {
    await teacher.button('作答情况').click()
    await shown()
  }

  // In the single choice B replaces A. In the multiple choice the second D takes back the first,
  // which leaves A and C, and the last four counts, 1 0 1 0, stand for A to D. In the vote D and B
  // are taken, and the third press, A, changes nothing.
  const choices = [
    { slide: slideNumbers.singleChoice, clicks: 'AB', labels: ['B'], counts: '0 1 0 0' },
    { slide: slideNumbers.multipleChoice, clicks: 'CDAD', labels: ['A', 'C'], counts: '1 1 0 1 0' },
    { slide: slideNumbers.vote, clicks: 'DBA', labels: ['B', 'D'], counts: '0 1 0 1' },
  ]
  for (const { slide, clicks, labels, counts } of choices) {
    await openProblem(student, await sendProblem(teacher, slide))
    for (const label of clicks) await button(label).click()
    expect(await chosen(student)).toEqual(labels)
    await button('提交答案').click()
    await clockOf(student).getByText('已完成').waitFor()
    await results(() => expect.poll(bars).toBe(counts))
  }

  // The deck draws option B in this box, on a slide that is 960 wide.
  for (const width of [1400, 900]) {
    await page.setViewportSize({ width, height: 700 })
    const onSlide = async () => {
      const slide = (await page.locator('.exercise-page img').boundingBox())!
      const mark = (await button('B').boundingBox())!
      const box = [mark.x - slide.x, mark.y - slide.y, mark.width, mark.height]
      // Converts screen lengths to the deck's own units, so both window sizes must give the same
      // box. On a slide drawn 480 wide, a mark 21 wide counts as 21 * 960 / 480 = 42.
      return box.map(length => Math.round((length * 960) / slide.width))
    }
    await expect.poll(onSlide).toEqual([63, 269, 42, 42])
  }

  await openProblem(student, await sendProblem(teacher, slideNumbers.fillBlank))
  await button('作答').click()
  await page.getByPlaceholder('输入答案').first().fill('0.5')
  // No key of the empty blank leaves the question, and Enter asks about it only while it can be sent.
  await page.getByPlaceholder('输入答案').last().press('ArrowDown')
  await page.getByPlaceholder('输入答案').last().press('Enter')
  await button('确认').click()
  await button('查看详情').waitFor()
  const sent = page.locator('textarea[readonly]').first()
  await expect.poll(() => sent.inputValue()).toBe('0.5')
  // On an answer that has been sent, Enter must change nothing.
  await sent.press('Enter')
  // The empty blank is sent as an empty string, so that each result keeps the position of its
  // blank.
  expect((await student.requests(answerPath)).at(-1)).toMatchObject({ body: { result: ['0.5', ''] } })
  await results(() => expect.poll(bars).toBe('1 0'))

  await openProblem(student, await sendProblem(teacher, slideNumbers.shortAnswer))
  await button('作答').click()
  await page.getByPlaceholder('输入文字').fill(' 秋千的回复力来自重力 ')
  const upload = await addSlowPicture(student)
  // The picture is still held back, so the submission has to wait until `upload` is called.
  await button('提交答案').click()
  await button('提交中...').waitFor()
  upload()
  await page.getByText('未打分').waitFor()
  const card = teacher.page.locator('.answer-card', { hasText: '秋千的回复力来自重力' })
  // The width is above zero only once the teacher's client has really loaded the picture, so a
  // dead address would not pass.
  const pictureWidth = () =>
    card.locator('.has-picture img').evaluate((img: HTMLImageElement) => img.naturalWidth)
  await results(() => expect.poll(pictureWidth).toBeGreaterThan(0))
})

it('keeps the clock and the choice through an outage, and sends the answer afterwards, though the time is over', async ({
  rig,
  school,
}) => {
  const attack = 'onerror="window.attacked = true"'
  // The attribute stands in single quotes because the second formula contains double quotes, which
  // would end it early.
  const formula = (latex: string) => `<img class="kfformula" data-display="inline" data-latex='${latex}'>`
  const body = `动能 ${formula('\\frac{1}{2}mv^2')} 的单位是？<img src="x" ${attack}>${formula(`<img src="x" ${attack}>`)}`
  const options = ['焦耳', '牛顿'].map((value, n) => ({ key: 'AB'[n]!, value }))
  const slide = { cover: '', problem: { problemType: 1 as const, body, options, score: 250 } }
  const teacher = await presentAsTeacher(school, [slide, slide])
  const [first, second] = teacher.slideIds as [string, string]
  const { lessonId, phone } = teacher
  // 600 seconds put this clock just below 10:00, and 6000 put the next just below 100:00. The
  // patterns with 0 and 9 as the first digit tell the two problems apart.
  await teacher.sendProblem(1, 600)
  await teacher.sendProblem(2, 6000)
  const student = await rig.asStudent()
  const { page, button } = student
  const clock = clockOf(student)

  await openProblem(student, first)
  await page.locator('.katex .mfrac').waitFor()
  await clock.getByText(/倒计时 0\d:\d\d/).waitFor()
  // Pressed only this once. The queued answer further down must still say A after the end, the
  // extension and a visit to the other problem.
  await button('A 焦耳').click()
  await phone.post('/api/v3/lesson/problem/finish', { problemId: first })
  await button('已结束').waitFor()
  // 1200 seconds from now, so the clock continues just below 20:00, which the pattern with 1 as
  // the first digit accepts.
  await phone.post('/api/v3/lesson/problem/delay', { problemId: first, limit: 1200 })
  await clock.getByText(/倒计时 1\d:\d\d/).waitFor()

  await openProblem(student, second)
  await clock.getByText(/倒计时 9\d:\d\d/).waitFor()
  await openProblem(student, first)
  await page.route(`**${answerPath}`, route => route.abort())
  await button('提交答案').click()
  await clock.getByText('提交中...').waitFor()
  const queued = JSON.parse(await waitingAnswers(student)) as unknown
  expect(queued).toMatchObject([{ problemId: first, result: ['A'], lessonId }])

  // With the title bar's button, and as Alt+F4 does.
  const closings = [
    () => button('关闭', page.locator('.student-index > :first-child')).click(),
    () => page.evaluate(() => window.close()),
  ]
  // Tries both ways of closing. Each question is answered with 取消, since the window has to stay
  // for the next attempt and for the steps that follow.
  async function expectQuestions(): Promise<void> {
    for (const close of closings) {
      await close()
      await page.getByText('您有答案尚未提交成功').waitFor()
      await button('取消').click()
    }
  }
  await expectQuestions()

  await openProblem(student, second)
  await button('B 牛顿').click()
  // The time ends while the answer is still waiting. It was pressed before, so it has to count
  // when it arrives later.
  await phone.post('/api/v3/lesson/problem/finish', { problemId: first })
  // The way is free again before the connection is cut, so whatever the new connection sets off
  // can reach the service.
  await page.unroute(`**${answerPath}`)
  await school.control('cut', { lessonId })
  await expect.poll(() => waitingAnswers(student)).toBe('[]')
  // The list must have exactly one entry: the attempts that the route has cut off do not appear,
  // and the late answer was not sent twice.
  expect(await student.requests(answerPath)).toMatchObject([{ body: { problemId: first, result: ['A'] } }])
  // The choice on the open problem was not submitted yet, and sending the other answer in the
  // background must leave it alone.
  expect(await button('B 牛顿').getAttribute('aria-pressed')).toBe('true')
  await openProblem(student, first)
  await button('已提交').waitFor()
  // Still unset, so neither the broken image in the question nor the one inside the formula has
  // run its handler.
  expect(await page.evaluate('window.attacked')).toBeUndefined()

  // On a dead line the call neither succeeds nor fails for over a minute.
  await page.route(`**${answerPath}`, () => {})
  await openProblem(student, second)
  await button('提交答案').click()
  await clock.getByText('提交中...').waitFor()
  // The answer is in the list although its call is still open, and that is what lets it survive
  // the reload below.
  expect(JSON.parse(await waitingAnswers(student))).toMatchObject([{ problemId: second }])
  await openProblem(student, first)
  await openProblem(student, second)
  await clock.getByText('提交中...').waitFor()
  await expectQuestions()

  await page.reload()
  await waitForTimeline(student)
  await openProblem(student, second)
  await clock.getByText('提交中...').waitFor()
  expect(await button('B 牛顿').getAttribute('aria-pressed')).toBe('true')
  // The same way of closing as before, but now the question is confirmed, so the client has to end
  // even with an answer waiting.
  await closings[1]!()
  await button('确认')
    .click()
    .catch(() => {}) // the window may close before the click has returned
  expect(await student.ended()).toBe(0)
})

it('counts what was pressed while the clock showed time, and shows the answer that another device has given', async ({
  rig,
  school,
}) => {
  const problem = {
    problemType: 1 as const,
    options: ['是', '否'].map((value, n) => ({ key: 'AB'[n]!, value })),
    score: 100,
  }
  const blanks = ['速度', '质量'].map((answer, n) => ({ num: n + 1, answers: [answer] }))
  const teacher = await presentAsTeacher(school, [
    ...Array(3).fill({ cover: '', problem }),
    { cover: '', problem: { problemType: 4, blanks, score: 100 } },
    { cover: '', problem: { problemType: 5, score: 100 } },
    { cover: '', problem },
  ])
  // The problems come in the order of their slides, and `sendProblem` counts from 1: `half`,
  // fourth in this list, is slide 4.
  const [slow = '', offline = '', other = '', half = '', photo = '', late = ''] = teacher.slideIds
  const student = await rig.asStudent()
  const { page, button } = student
  // A laptop whose clock is ten minutes fast.
  await page.evaluate(() => {
    // The original function is taken out first, because a replacement that called `Date.now` would
    // call itself without end.
    const { now } = Date
    Date.now = () => now() + 600_000
  })
  // Asks the service and not the client. The counts follow the order of the options or blanks, so
  // [1, 0] means one A and no B.
  const answers = async (problemId: string) => {
    const result = await teacher.phone.get(`/api/v3/lesson/problem/histogram?problem_id=${problemId}`)
    return (result.data as { graph: { count: number }[] }).graph.map(({ count }) => count)
  }
  // Gives 12 seconds and submits when the clock reads 00:01, so even a short delay carries the
  // call past the end. That the clock reaches 00:01 in time also shows that the computer's wrong
  // time does not matter.
  const answerInLastSecond = async (slide: number, id: string) => {
    await teacher.sendProblem(slide, 12)
    await openProblem(student, id)
    await button('A 是').click()
    await clockOf(student).getByText('00:01').waitFor()
    await button('提交答案').click()
  }

  await page.route(`**${answerPath}`, async route => {
    // Two seconds are more than what is left, so the call arrives after the end and counts only by
    // the moment of the press.
    await setTimeout(2000)
    await route.continue()
  })
  await answerInLastSecond(1, slow)
  await clockOf(student).getByText('已完成').waitFor()
  expect(await answers(slow)).toEqual([1, 0])

  await page.unroute(`**${answerPath}`)
  await page.route(`**${answerPath}`, route => route.abort())
  await answerInLastSecond(2, offline)
  await expect.poll(() => waitingAnswers(student)).toContain(offline)
  // Lets the last second run out, so that the answer is certainly late when the line comes back.
  await setTimeout(2000)
  await page.unroute(`**${answerPath}`)
  await expect.poll(() => waitingAnswers(student)).toBe('[]')
  expect(await answers(offline)).toEqual([1, 0])

  await teacher.sendProblem(3)
  await openProblem(student, other)
  await button('A 是').click()
  const { phone } = await school.checkIn('王梓涵', 'WL7A2')
  await phone.post(answerPath, { problemId: other, result: ['B'] })
  // B was already given from the phone, so the A chosen here comes second, and the client has to
  // show B instead.
  await button('提交答案').click()
  await button('已提交').waitFor()
  expect(await chosen(student)).toEqual(['B\n否'])

  // The answers are collected while the client asks about the empty blank.
  await teacher.sendProblem(4)
  await openProblem(student, half)
  await button('作答').click()
  await page.getByPlaceholder('输入答案').first().fill('速度')
  await button('提交答案').click()
  await page.getByText('有空格未填写').waitFor()
  await collect(teacher, half)
  await clockOf(student).getByText('作答时间结束').waitFor()
  // The confirmation comes after the end, but the press of 提交答案 came before it, and that is what
  // counts.
  await button('确认').click()
  await clockOf(student).getByText('已完成').waitFor()
  expect(await answers(half)).toEqual([1, 0])

  // The same while a picture uploads, whatever the student looks at meanwhile.
  await teacher.sendProblem(5)
  await openProblem(student, photo)
  await button('作答').click()
  // The function that would release this upload is not kept, so the submission below cannot finish
  // until the picture is deleted.
  await addSlowPicture(student)
  await button('提交答案').click()
  await clockOf(student).getByText('提交中...').waitFor()
  expect(await page.getByPlaceholder('输入文字').isEditable()).toBe(false)
  // Without the picture nothing is left to send.
  await button('删除', page.locator('.picture-tile')).click()
  await button('删除', page.getByRole('alertdialog')).click()
  await page.getByPlaceholder('输入文字').fill('见草图')
  const upload = await addSlowPicture(student)
  await button('提交答案').click()
  // Leaves the problem while its picture is still uploading, so the submission must not depend on
  // the page that started it.
  await openProblem(student, half)
  await collect(teacher, photo)
  upload()
  await page.getByText('提交成功').waitFor()
  await openProblem(student, photo)
  await clockOf(student).getByText('已完成').waitFor()
  // Once the time is over, the answer goes to the service by `retry` and not by the ordinary call.
  // It has to carry the picture's address, which exists only since the upload has finished.
  expect((await student.requests('/api/v3/lesson/problem/retry')).at(-1)).toMatchObject({
    body: {
      problemId: photo,
      result: { content: '见草图', pics: [{ pic: expect.stringContaining('http') }] },
    },
  })
  await (await openTimeline(student)).getByText('未完成').waitFor({ state: 'detached' })

  // An answer that arrives only after a restart is too late, and then there is more time.
  await teacher.sendProblem(6)
  await openProblem(student, late)
  await page.route(`**${answerPath}`, route => route.abort())
  await button('B 否').click()
  await button('提交答案').click()
  await clockOf(student).getByText('提交中...').waitFor()
  await teacher.phone.post('/api/v3/lesson/problem/finish', { problemId: late })
  // This refusal meets the answer that is sent after the reload. The client then takes it off the
  // list instead of trying it again and again.
  await school.fail('/api/v3/lesson/problem/retry', { code: 50026 })
  await page.unroute(`**${answerPath}`)
  await page.reload()
  await expect.poll(() => waitingAnswers(student)).toBe('[]')
  await teacher.phone.post('/api/v3/lesson/problem/delay', { problemId: late, limit: 1200 })
  await openProblem(student, late)
  // No option is pressed again after the reload, so B must have been kept although its first
  // submission was refused.
  await button('提交答案').click()
  await clockOf(student).getByText('已完成').waitFor()
  expect(await chosen(student)).toEqual(['B\n否'])
})

it('counts what was pressed before the end of the lesson, though the line is back only after it', async ({
  rig,
  school,
}) => {
  const options = ['是', '否'].map((value, n) => ({ key: 'AB'[n]!, value }))
  const slide = { cover: '', problem: { problemType: 1 as const, options, score: 100 } }
  const teacher = await presentAsTeacher(school, [slide, slide])
  const student = await rig.asStudent()
  const { page, button } = student
  await page.route(`**${answerPath}`, route => route.abort())
  // The entries count from 0 and `sendProblem` from 1, hence `n + 1`.
  for (const [n, problemId] of teacher.slideIds.entries()) {
    await teacher.sendProblem(n + 1)
    await openProblem(student, problemId)
    await button('A 是').click()
    await button('提交答案').click()
    await clockOf(student).getByText('提交中...').waitFor()
  }
  await setTimeout(1000) // the client knows the service's time to about a second
  await teacher.phone.post('/api/v3/lesson/end')
  // The service may refuse one all the same.
  await school.fail('/api/v3/lesson/problem/retry', { code: 50004 })
  // Lifted only after the refusal is in place, or the first answer could slip through before it.
  await page.unroute(`**${answerPath}`)
  // The refusal meets the answer to page 1, which was queued first. The one to page 2 gets
  // through, and after that neither may be left in the list.
  await page.getByText('第1页的答案未计入').waitFor()
  await button('已提交').waitFor()
  expect(await waitingAnswers(student)).toBe('[]')
})

it("sends an answer in its student's name, also if another one signs in while its picture uploads", async ({
  rig,
  school,
}) => {
  const teacher = await presentAsTeacher(school, [{ cover: '', problem: { problemType: 5, score: 100 } }])
  const problemId = teacher.slideIds[0]!
  const student = await rig.asStudent()
  const { page, button } = student
  await teacher.sendProblem(1)
  await openProblem(student, problemId)
  await button('作答').click()
  await page.getByPlaceholder('输入文字').fill('见草图')
  const upload = await addSlowPicture(student)
  await button('提交答案').click()
  await button('提交中...').waitFor()

  // The change of student happens with the submission still pending, because the upload has not
  // been released.
  await openHome(student, '杨若曦')
  await attendLesson(student)
  upload()
  // The picture is ready while the other student is signed in. The answer must stay in the list
  // now and not go out under the wrong name.
  await expect.poll(() => waitingAnswers(student)).toContain('见草图')
  await openHome(student, '王梓涵')
  await attendLesson(student)
  await page.getByText('提交成功').waitFor()
  const query = `problem_id=${problemId}&last_index=-1&size=20`
  const { data } = await teacher.phone.get(`/api/v3/lesson/problem/subj-list?${query}`)
  // Exactly one answer is expected, so a second one under the other name would fail here too.
  expect(data).toMatchObject({ list: [{ user: { name: '王梓涵' } }] })
})

it('sends an answer with its picture after a crash, though it was submitted before the picture was uploaded', async ({
  rig,
  school,
}) => {
  const slide = { cover: '', problem: { problemType: 5 as const, score: 100 } }
  const teacher = await presentAsTeacher(school, [slide, slide])
  const [withPicture, withoutPicture] = teacher.slideIds as [string, string]
  const student = await rig.asStudent()
  const { button } = student
  // Uses `student.page` throughout and no copy of it, since this function runs once before and
  // once after the restart, which brings a new page.
  const submitOffline = async (slideNumber: number, problemId: string) => {
    await teacher.sendProblem(slideNumber)
    await openProblem(student, problemId)
    await button('作答').click()
    await student.page.getByPlaceholder('输入文字').fill('见草图')
    // The route belongs to the page of the moment. After the crash there is a new page without it,
    // and so the upload can succeed.
    await student.page.route('**/generate_qiniu_token', route => route.abort())
    await student.page.locator('input[type=file]').setInputFiles(picture)
    await button('提交答案').click()
    await student.page.getByText('自动重复提交').waitFor()
  }
  const answerTo = async (problemId: string) => {
    const query = `problem_id=${problemId}&last_index=-1&size=20`
    const { data } = await teacher.phone.get(`/api/v3/lesson/problem/subj-list?${query}`)
    return data
  }

  await submitOffline(1, withPicture)
  await collect(teacher, withPicture)
  // A killed client cannot save anything on its way out, so the text and the picture must have
  // been stored before.
  await student.kill()
  await student.start()
  await attendLesson(student)
  await student.page.getByText('提交成功').waitFor()
  const pics = [{ pic: expect.stringContaining('http') }]
  expect(await answerTo(withPicture)).toMatchObject({ list: [{ result: { content: '见草图', pics } }] })

  // The storage may be out of reach for good.
  await submitOffline(2, withoutPicture)
  // Taking the picture away lets the submission that is already waiting go on with the text alone;
  // nobody presses 提交答案 again.
  await button('删除', student.page.locator('.picture-tile')).click()
  await button('删除', student.page.getByRole('alertdialog')).click()
  await clockOf(student).getByText('已完成').waitFor()
  expect(await answerTo(withoutPicture)).toMatchObject({
    list: [{ result: { content: '见草图', pics: [{ pic: '' }] } }],
  })
})

it('sends what a student has entered anew while another answer was still being tried', async ({
  rig,
  school,
}) => {
  const slide = { cover: '', problem: { problemType: 5 as const, score: 100 } }
  const teacher = await presentAsTeacher(school, [slide, slide])
  const student = await rig.asStudent()
  const { button } = student
  await student.page.route('**/generate_qiniu_token', route => route.abort())
  // Leaves two answers waiting, each with a picture, so that the client is busy with one of them
  // after the restart while the other is changed.
  for (const [n, problemId] of teacher.slideIds.entries()) {
    await teacher.sendProblem(n + 1)
    await openProblem(student, problemId)
    await button('作答').click()
    await student.page.locator('input[type=file]').setInputFiles(picture)
    await button('提交答案').click()
    await student.page.getByText('自动重复提交').waitFor()
  }

  await student.restart()
  // Read only after the restart, because the page from before is gone.
  const { page } = student
  let upload = () => {}
  const held = new Promise<void>(resolve => (upload = resolve))
  // Each token request hangs here until `upload` is called, so a submission from before the
  // restart is still being tried while the new text is entered.
  await page.route('**/generate_qiniu_token', route => held.then(() => route.continue()))
  await page.route(`**${answerPath}`, route => route.abort())
  await attendLesson(student)
  await openProblem(student, teacher.slideIds[1]!)
  await button('作答').click()
  await button('删除', page.locator('.picture-tile')).click()
  await button('删除', page.getByRole('alertdialog')).click()
  await page.getByPlaceholder('输入文字').fill('不用图')
  await button('提交答案').click()
  await page.getByText('自动重复提交').waitFor()
  // The answer call is freed before the upload, so that what the upload sets off finds an open
  // way.
  await page.unroute(`**${answerPath}`)
  upload()
  await clockOf(student).getByText('已完成').waitFor()
  // The new text has to be the one that was sent, and not the older answer with the picture.
  await page.locator('.sent').getByText('不用图').waitFor()
})

it("overwrites a team mate's answer with a draft from before a crash, grades a peer and takes a quiz", async ({
  rig,
  school,
}) => {
  const cover = `https://${deployment.editionHosts[0]}/sketches/3.svg`
  const teacher = await presentAsTeacher(school, [
    { cover, problem: { problemType: 5, body: '举一个动量守恒的例子', score: 500 } },
    { cover },
  ])
  const { lessonId, phone } = teacher
  const problemId = teacher.slideIds[0]!
  const mate = await school.checkIn('李沐阳', 'WL7A2')
  const rival = await school.checkIn('杨若曦', 'WL7A2')
  const answer = (content: string, pic = '') => ({
    problemId,
    result: { content, pics: [{ pic, thumb: pic }] },
  })
  const groups = await phone.get<{ id: number }[]>(
    `/group/get_classroom_group_list/?classroom_id=${mate.classroomId}`,
  )
  // Unlocked for a group, the problem has one answer that its members share, which is why the team
  // mate's answer later stands in the way.
  await phone.post('/api/v3/lesson/problem/unlock', { problemId, limit: -1, groupId: groups.data[0]!.id })

  const student = await rig.asStudent()
  const { button } = student
  const draftKey = `lessonsubjective${problemId}`
  await openProblem(student, problemId)
  await button('作答').click()
  await student.page.getByPlaceholder('输入文字').fill('火箭')
  const draft = () => student.page.evaluate(key => localStorage.getItem(key), draftKey)
  await expect.poll(draft).toContain('火箭')
  // Typed after the first draft was found in the storage, so the full text after the crash proves
  // that later changes are stored too.
  await student.page.getByPlaceholder('输入文字').pressSequentially('升空', { delay: 100 })

  await mate.phone.post(answerPath, answer('台球'))
  await rival.phone.post(answerPath, answer('冰面上两人互推', cover))
  await student.kill()
  await student.start()
  await attendLesson(student)
  const { page } = student
  await openProblem(student, problemId)
  await button('作答').click()
  await page.locator('.sent', { hasText: '李沐阳' }).getByText('台球').waitFor()
  await button('修改答案').click()
  // The draft comes back although the team mate has answered in the meantime, so it is neither
  // lost nor sent without being asked for.
  expect(await page.getByPlaceholder('输入文字').inputValue()).toBe('火箭升空')
  // A dead line says nothing for long, and the client may end meanwhile.
  let cut = () => {}
  const isCut = new Promise<void>(resolve => (cut = resolve))
  // Only the first question about the group's state hangs and then fails. Later ones reach the
  // service, which is how the client learns of the other answer.
  await page.route('**/group/subjective/status?*', route => isCut.then(() => route.abort()), { times: 1 })
  await button('提交答案').click()
  // What was pressed in time waits for the network, but replaces nobody's answer without a question.
  await expect.poll(() => waitingAnswers(student)).toContain('火箭')
  cut()
  // A change would not arrive.
  expect(await page.getByPlaceholder('输入文字').isEditable()).toBe(false)
  await page.getByText('已有人提交答案').waitFor()
  // Once the client asks, nothing is on its way any more, and the text can be changed again.
  await expect.poll(() => page.getByPlaceholder('输入文字').isEditable()).toBe(true)
  // The question waits for the student.
  teacher.show(2)
  await openCard(student, CardType.SLIDE)
  await page.getByText('已有人提交答案').waitFor({ state: 'detached' })
  // The question has left the screen, but the answer is still undecided, so closing the window
  // must ask about it.
  await page.evaluate(() => window.close())
  await page.getByText('您有答案尚未提交成功').waitFor()
  await button('取消').click()
  await openProblem(student, problemId)
  // Coming back to the problem brings its question again, and this press answers that one. The
  // press before only kept the window open.
  await button('取消').click()
  // After "Cancel" it can be sent again, and is asked about also if its picture comes after the end.
  await button('作答').click()
  await button('修改答案').click()
  const upload = await addSlowPicture(student)
  await button('提交答案').click()
  await collect(teacher, problemId)
  upload()
  // The question about replacing comes after the upload and therefore after the end. The answer
  // still counts, because it was submitted before the problem was collected.
  await button('提交').click()
  await button('查看详情').click()
  await page.locator('.sent', { hasText: '王梓涵' }).getByText('火箭').waitFor()
  // The time is over, so the answer that has just been sent cannot be changed again.
  expect(await button('修改答案').count()).toBe(0)

  await school.control('review', { lessonId })
  await openCard(student, CardType.REVIEW)
  await page.getByText('冰面上两人互推').waitFor()
  const score = page.getByRole('spinbutton')
  await score.pressSequentially('77')
  // The problem was created with a score of 500, which is 5 points in hundredths, so 77 is brought
  // down to the highest score.
  expect(await score.inputValue()).toBe('5')
  await score.clear()
  await score.pressSequentially('2.46')
  await button('提交').click()
  await button('重新打分').waitFor()
  const ofRival = await rival.phone.get(`/api/v3/lesson/problem/fetch-answer?problem_id=${problemId}`)
  // The 2.46 that was typed has become 2.5, and the service keeps it in hundredths, as 250.
  expect(ofRival.data).toMatchObject({ score: 250, isReview: true })

  const papers = await phone.get<{ paper: { paperId: number }[] }>('/api/v3/lesson/quiz/list')
  const quiz = await phone.post<{ quizId: number }>('/api/v3/lesson/quiz/publish', papers.data.paper[0])
  const { index } = await waitFor(
    async () => (await cardsOf(student)).find(card => card.type === CardType.QUIZ),
    'the quiz',
  )
  // `index` is the card's place in the timeline. It leads to the quiz here and finds the same card
  // again at the end.
  await student.open(`/student/quiz/${index}`)
  await page.frameLocator('.quiz-page iframe').getByRole('button').waitFor()
  // The internet is down behind the router, so the computer still has a network.
  await page.route('**/v/quiz/**', route => route.abort(), { times: 1 })
  await page.route('**/lesson/quiz/status', route => route.abort(), { times: 1 })
  // The quiz and its status each fail once, so the sheet appears only if the client tries again by
  // itself.
  await openCard(student, CardType.QUIZ)
  const sheet = page.frameLocator('#wb')
  await sheet.getByRole('button').click()
  await sheet.getByRole('radio').first().check()
  await sheet.getByRole('button').click()
  await sheet.getByText('已交卷').waitFor()
  await expect.poll(async () => (await cardsOf(student))[index]).toMatchObject({ isComplete: true })
  const result = await phone.get(`/api/v3/lesson/quiz/lesson_quiz_results?quiz_id=${quiz.data.quizId}`)
  // Asks the service for the result, since the client's card alone would not prove that the paper
  // has arrived.
  expect(result.data).toMatchObject({ total: 1 })
})
