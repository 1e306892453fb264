/*
 * Checks how the student's page keeps up with a lesson: which cards it collects, which one is
 * open, what it announces and when it leaves. Messages from the teacher's `line` or from `school`
 * add cards, and the number at the end of a card's route is its place in that list. The expected
 * numbers therefore follow from the whole course of a test, and one step more or less shifts those
 * after it. A student on the newest card is taken along, while one who reads an older card gets a
 * notice instead. Waiting for `slidenav` makes sure the service has a slide before the next step
 * builds on it.
 */
import { deployment } from '@/shared/deployment'
import { CardType } from '@/shared/records/student'
import type { ClientUnderTest } from '../support/client'
import { expect, it } from '../support/fixtures'
import { attendLesson, seededLesson, waitForTimeline } from '../support/lesson'
import { goOffline } from '../support/offline'
import { dispatchInPage, stateInPage } from '../support/page-store'
import { openHome } from '../support/sign-in'
import { cardsOf, chooseFromMore, openTimeline, presentAsTeacher } from '../support/student'

const { student, teacher, colleague } = seededLesson
const cover = deployment.slidePlaceholder
const options = ['A', 'B'].map(key => ({ key, value: key }))
const slides = [
  { cover },
  { cover },
  { cover },
  { cover, problem: { problemType: 1 as const, body: '动量守恒吗？', options, answer: ['A'], score: 100 } },
]

const typesOf = async (client: ClientUnderTest) => (await cardsOf(client)).map(({ type }) => type)
/**
 * Gives slide numbers in the order of the cards, for questions as well as plain slides. Cards
 * without a `pageIndex`, such as messages and groupings, are left out, so these positions aren't
 * route numbers.
 */
const pagesOf = async (client: ClientUnderTest) =>
  (await cardsOf(client)).flatMap(card => ('pageIndex' in card ? [card.pageIndex] : []))

it('gives a late student the history, follows the teacher, and leads back from an older card', async ({
  rig,
  school,
}) => {
  const { show, sendProblem, line, phone, slideIds } = await presentAsTeacher(school, slides)
  show(1)
  await line.next('slidenav')
  const client = await rig.asStudent()
  const { page } = client
  // Two other cards come first, at 0 and 1, so the first slide gets 2.
  await expect.poll(client.route).toContain('/student/ppt/2')

  // Two slides at once: the second comes before the first counts as current.
  show(2)
  show(3)
  await expect.poll(client.route).toContain('/student/ppt/4')
  const timeline = await openTimeline(client)
  await timeline.getByRole('button', { name: /第3页.*正在放映/ }).waitFor()

  await timeline.getByRole('button', { name: '第1页' }).click()
  await page.getByRole('button', { name: '回到当前页' }).waitFor()
  // Newer cards lie further up, so ArrowUp leads from card 2 to 3, and PageDown below goes to an
  // older one.
  await page.keyboard.press('ArrowUp')
  await expect.poll(client.route).toContain('/student/ppt/3')
  // A plain slide shown again gets a new card, here 5. The student is reading card 3 and stays
  // there, with a notice that counts 1.
  show(1)
  await timeline.getByRole('button', { name: /第1页.*正在放映/ }).waitFor()
  await page.locator('.mag-box').getByRole('button', { name: /1/ }).click()
  await expect.poll(client.route).toContain('/student/ppt/5')

  // A question stays announced to whoever reads an older card, also when the teacher goes on.
  await page.keyboard.press('PageDown')
  await expect.poll(client.route).toContain('/student/ppt/4')
  await sendProblem(4)
  show(2)
  await timeline.getByRole('button', { name: /第2页.*正在放映/ }).waitFor()
  // The question is card 6 and the slide shown after it card 7. The notice leads to the question
  // though it is no longer the latest card.
  await page.getByRole('button', { name: 'Hi，你有新的课堂习题' }).click()
  await expect.poll(client.route).toContain('/student/exercise/6')
  await timeline.getByText('未完成').waitFor()

  await page.keyboard.press('PageDown')
  await expect.poll(client.route).toContain('/student/ppt/5')

  // The teacher returns to the question, which is over, and goes on.
  show(1)
  await timeline.getByRole('button', { name: /第1页.*正在放映/ }).waitFor()
  // The two are cards 7 and 8, which came while the student was reading older ones. Opening them
  // puts the student back at the teacher's place, to be taken along from here on.
  await page.getByRole('button', { name: '你有2条新的课堂动态' }).click()
  await phone.post('/api/v3/lesson/problem/finish', { problemId: slideIds[3] })
  // Returning to a question adds no card, unlike returning to a slide: the route goes back to 6,
  // and the next slide gets 9.
  show(4)
  await expect.poll(client.route).toContain('/student/exercise/6')
  show(3)
  await expect.poll(client.route).toContain('/student/ppt/9')
  const board = await phone.post<{ boardId: string }>('/api/v3/lesson/share/create_board_cover')
  const { boardId: boardid } = board.data
  line.send({ op: 'newboard', boardid, devwidth: 960, devheight: 540 })
  await expect.poll(client.route).toContain('/student/board/10')
  // Closing the board leads back to the slide before it, and card 10 is not followed by a new one.
  line.send({ op: 'boardclose', boardid })
  await expect.poll(client.route).toContain('/student/ppt/9')
  await phone.post('/api/v3/lesson/end')
  await timeline.getByText('下课啦！').waitFor()
  await client.button('关闭', page.locator('.student-index > :first-child')).click()
  await expect.poll(client.route).toContain('/index')
})

it('announces questions, papers and groupings until they are opened or over, whatever the teacher shows since', async ({
  rig,
  school,
}) => {
  const teacher = await presentAsTeacher(school, [...slides, slides[3]!])
  const { show, sendProblem, line, phone, lessonId, slideIds } = teacher
  for (const n of [1, 2]) {
    show(n)
    await line.next('slidenav')
  }
  const client = await rig.asStudent()
  const notice = client.page.locator('.mag-box').getByRole('button')
  // Opening an older card keeps the student from being taken along, so what follows has to be
  // announced.
  await (await openTimeline(client)).getByRole('button', { name: '第1页' }).click()

  await sendProblem(4)
  await sendProblem(5)
  const { data } = await phone.get<{ paper: { paperId: number }[] }>('/api/v3/lesson/quiz/list')
  const quiz = await phone.post<{ quizId: number }>('/api/v3/lesson/quiz/publish', data.paper[0])
  await school.control('group', { lessonId, cat: 'free' })
  show(3)
  // Once the card of slide 3 is there, the teacher has visibly gone on, and the notices below must
  // have outlasted that.
  await expect.poll(() => pagesOf(client)).toContain(3)
  await notice.getByText('老师发起了自由分组').waitFor()
  // The latest announcement shows first. Cancelling the grouping uncovers the paper, and finishing
  // the paper uncovers the questions.
  await school.control('group/cancel', { lessonId })
  await notice.getByText('共').waitFor()
  await phone.post('/api/v3/lesson/quiz/finish', quiz.data)
  // Question 5 was sent last, so it is announced before 4. Opening one removes its notice and lets
  // the other show.
  for (const page of [5, 4]) {
    await notice.getByText('Hi，你有新的课堂习题').click()
    // The card's place is looked up instead of written down, since the messages, the grouping and
    // the paper take places of their own.
    const index = (await cardsOf(client)).findIndex(card => 'pageIndex' in card && card.pageIndex === page)
    await expect.poll(client.route).toContain(`/student/exercise/${index}`)
  }
  await client.button('回到当前页').waitFor()

  // One of them is still to be answered.
  await phone.post('/api/v3/lesson/problem/finish', { problemId: slideIds[4] })
  // A restart forgets which questions were opened. The one that is over stays quiet, and the
  // unanswered one is announced again.
  await client.restart()
  await attendLesson(client)
  await client.page.locator('.mag-box').getByText('Hi，你有新的课堂习题').click()
  const index = (await cardsOf(client)).findIndex(card => 'pageIndex' in card && card.pageIndex === 4)
  await expect.poll(client.route).toContain(`/student/exercise/${index}`)
  await client.button('回到当前页').waitFor()
})

it('takes a late student along through the earlier questions to which the teacher returns', async ({
  rig,
  school,
}) => {
  const { show, sendProblem, line, phone, slideIds } = await presentAsTeacher(school, [...slides, slides[3]!])
  const shown = () => line.next('slidenav')
  // Counts the answers about a question's time that the service has sent so far. The log is
  // searched as text, so it doesn't matter where in an entry the word stands.
  const timings = async () =>
    (await school.log(0, 'out')).filter(entry => JSON.stringify(entry).includes('"probleminfo"')).length
  show(1)
  await shown()
  await sendProblem(4)
  await phone.post('/api/v3/lesson/problem/finish', { problemId: slideIds[3] })
  await sendProblem(5, 1)
  show(4)
  await shown()
  const client = await rig.asStudent()
  // Slide 1 is card 2, and the questions are 3 and 4. The teacher went back to the first question
  // before the student came, so the student must start at 3, not at the latest card.
  await expect.poll(client.route).toContain('/student/exercise/3')
  // The two questions are returned to without new cards, so slide 2 becomes card 5. `n` is the
  // number of moves made so far.
  for (const [n, [slide, page]] of [
    [5, 'exercise/4'],
    [4, 'exercise/3'],
    [2, 'ppt/5'],
  ].entries()) {
    // The student's page has learnt that the time is over, after the timeline has learnt it of both questions.
    await expect.poll(timings).toBe(n + 3)
    await client.page.getByText('作答时间结束').waitFor()
    // The pairs mix numbers and strings, so TypeScript takes `slide` to be either.
    show(Number(slide))
    await expect.poll(client.route).toContain(page)
  }
})

it('keeps its cards and its open page over cuts, a repeated timeline and a removed card', async ({
  asStudent: client,
  school,
}) => {
  const { lessonId, page } = client
  const { show, sendProblem, line, presentation, slideIds } = await presentAsTeacher(school, slides)
  await school.push(lessonId, { op: 'launchgroup', group: { groupid: 77, cat: 'random', dt: 1 } })
  await expect.poll(() => typesOf(client)).toContain(CardType.GROUP)
  show(1)
  await expect.poll(client.route).toContain('/student/ppt/3')
  // `currSlide` is awaited as well as the route, so that the question comes only after slide 1
  // counts as current.
  await expect.poll(() => stateInPage(client, 'student.currSlide')).toMatchObject({ index: 3 })
  await sendProblem(4)
  await expect.poll(client.route).toContain('/student/exercise/4')
  // Keeps hold of the element of the open page, to prove at the end that it was never replaced by
  // a fresh one.
  const openPage = await page.locator('.mag-box + *').elementHandle()

  await school.push(lessonId, { op: 'cancelgroup', groupid: 77 })
  // The grouping was card 2. With it gone the question moves from 4 to 3, and the route has to
  // follow without opening another card.
  await expect.poll(client.route).toContain('/student/exercise/3')

  // The teacher goes on while the student is away; slide 1 is shown for the second time.
  const { connect } = await school.checkIn(teacher, client.inviteCode)
  let presenter = line
  for (const [n, to] of [2, 1, 3].entries()) {
    // The order matters: the student is offline before the slide changes and comes back only after
    // the service has confirmed it. The slide is thus missed live and has to be recovered on
    // return.
    const goOnline = await goOffline(page)
    await school.control('cut', { lessonId })
    // The cut ends the old connection too, so a new one takes over as presenter in each round.
    presenter = await connect('addin')
    await presenter.next('hello')
    presenter.send({ op: 'slidenav', presentation, to, slideid: slideIds[to - 1], im: false })
    await presenter.next('slidenav')
    await goOnline()
    // Slides 1 and 4 were there before the loop, so the rounds bring the count to 3, 4 and 5.
    await expect.poll(async () => (await pagesOf(client)).length).toBe(3 + n)
  }
  presenter.send({ op: 'fetchtimeline', msgid: 1 })
  const { timeline } = await presenter.next('fetchtimeline')
  // Sends a timeline the student already has once more, which must not double a card.
  await school.push(lessonId, { op: 'showpresentation', presentation, timeline })
  await school.push(lessonId, {
    op: 'quizfinished',
    quizid: 1,
    event: { type: 'event', title: '<b>收卷</b>' },
  })
  // This message was sent after the repeated timeline, so once it shows, the checks below can read
  // the cards without polling. Its tags must appear as text.
  await page.locator('.mag-box').getByText('<b>收卷</b>').waitFor()

  expect(await pagesOf(client)).toEqual([1, 4, 2, 1, 3])
  // Five pages, the two cards at the start and the message just sent make 8. The cancelled
  // grouping no longer counts.
  expect(await cardsOf(client)).toHaveLength(8)
  expect(await client.route()).toContain('/student/exercise/3')
  expect(await openPage!.evaluate(element => element.isConnected)).toBe(true)
  // The missed slides are announced like any others.
  await expect.poll(() => stateInPage(client, 'student.currSlide')).toMatchObject({ index: 6 })
  await page.locator('.mag-box').getByRole('button', { name: '你有3条新的课堂动态' }).click()
  await expect.poll(client.route).toContain('/student/ppt/6')
})

it('keeps two students in two lessons apart', async ({ rig, school }) => {
  const physics = await presentAsTeacher(school, slides)
  const calculus = await presentAsTeacher(school, slides, { teacher: '林晓燕', inviteCode: 'GS8E6' })
  const first = await rig.asStudent()
  const second = await rig.asStudent({ as: '张雨桐', inviteCode: 'GS8E6' })

  physics.show(1)
  await physics.sendProblem(4)
  await expect.poll(() => pagesOf(first)).toHaveLength(2)
  // Even a frame that the service sends down the wrong socket.
  const event = { type: 'event', title: '别的课堂' }
  // Goes to the sockets of the second lesson but names the first. The second student must neither
  // show the event nor take the lesson for finished.
  await school.push(calculus.lessonId, { op: 'lessonfinished', lessonid: physics.lessonId, event })
  calculus.show(2)
  // Slide 2 is sent after the stray frame, so its arrival gives the checks below something to wait
  // for.
  await expect.poll(() => pagesOf(second)).toEqual([2])
  expect(await typesOf(second)).toEqual([1, 1, CardType.SLIDE])
  expect(await stateInPage(second, 'lessonStatus')).toBe(0)
  physics.show(3)
  // Sorted because the cards came in the order 1, 4, 3, and only the set of pages matters here.
  await expect.poll(async () => (await pagesOf(first)).sort()).toEqual([1, 3, 4])

  // After a failed check-in the token still names the first lesson, so nothing may be posted.
  await school.fail('/api/v3/lesson/checkin', { code: 50001, times: 2 })
  await first.open('/index')
  await first.page.getByRole('listitem').filter({ hasText: '2024级3班' }).click()
  // Counting doesn't wait, and a page that is still loading has no content either. The lesson's
  // details must be there first for the 0 to mean anything.
  await first.page.locator('.student-index .lesson-info').waitFor()
  expect(await first.page.locator('.lesson-content').count()).toBe(0)
})

it('leaves for the add-in’s new lesson and sign-out, and after an expired sign-in', async ({
  asStudent: client,
  rig,
  school,
}) => {
  const { page, button } = client
  const addin = await rig.addin(client)
  // The lesson that follows may bring this file back, for instance after an exercise on paper.
  await addin.press('select-shape', { presentation: 2 })
  await expect
    .poll(async () => JSON.stringify((await client.state())['allPresentation']))
    .toContain('阻尼振动')
  await addin.press('start-lesson')
  await button('确认').click()
  await expect.poll(client.route).toContain('/class-opening')

  await client.open('/index')
  await attendLesson(client)
  await addin.send({ op: 'relogin' })
  // Declining keeps the student in the lesson, so the sign-out that follows starts from there.
  await button('取消').click()
  await school.fail('/api/v3/user/logout', { status: 500 })
  // The logout fails with 500, so the page asks to try again and stays. The second press gets
  // through and leads to the login page.
  await addin.press('sign-out')
  await page.getByText('网络链接不畅，请稍后重试').waitFor()
  await addin.press('sign-out')
  await page.locator('.login-page').waitFor()

  await openHome(client, student)
  await attendLesson(client)
  await school.control('sign-out', { person: student })
  // Here a failing logout must not hold the student back: the sign-in has expired anyway, and
  // confirming once is enough.
  await school.fail('/api/v3/user/logout', { status: 500 })
  await page.evaluate('session.__APP_START_TIME__ = 0')
  // The rejection is caught in the page because the dialog, not the failed request, is what
  // counts. Uncaught, it would end the test at this line.
  await page.evaluate('request.get(API.student.get_basic_info).catch(() => {})')
  await button('确认').click()
  await page.locator('.login-page').waitFor()

  await openHome(client, student)
  await attendLesson(client)
  await school.control('sign-out', { person: student })
  // On a reload the expired sign-in leads straight to the login page, with no dialog to confirm.
  await page.reload()
  await page.locator('.login-page').waitFor()
})

it('moves to another lesson by a link only after asking, and takes nothing along', async ({
  rig,
  school,
}) => {
  const first = await presentAsTeacher(school, slides)
  first.show(1)
  await first.line.next('slidenav')
  const client = await rig.asStudent()
  const { page, lessonId } = client
  const other = await school.lesson('GS8E6')
  const link = `lumora://join?env=0&code=${other.inviteCode}`
  // Asks the service with the page's own token, so the title tells which lesson the token belongs
  // to, whatever the page displays.
  const titleByToken = () =>
    page.evaluate('request.get(API.student.get_basic_info).then(({ data }) => data.title)')

  await client.dispatch('setDeepLinks', link)
  await client.button('取消').click()
  expect(await titleByToken()).toBe('第七讲 动量守恒')

  await school.push(lessonId, { op: 'lessonfinished' })
  // The first lesson is left in the finished state, so that the 0 expected below proves that the
  // status was reset and not merely untouched.
  await expect.poll(() => stateInPage(client, 'lessonStatus')).toBe(1)
  await client.dispatch('setDeepLinks', link)
  await client.button('确定').click()
  await expect.poll(() => school.connected(other.id, 'student')).toEqual([student])
  await waitForTimeline(client)
  // Being connected to the new lesson isn't enough: the connection to the old one has to end as
  // well.
  await expect.poll(() => school.connected(lessonId, 'student')).toEqual([])
  // The old lesson had a slide card, which would show up here if the list had been carried over.
  expect(await typesOf(client)).toEqual([CardType.MESSAGE])
  expect(await stateInPage(client, 'lessonStatus')).toBe(0)

  // A lesson that is over leads home.
  await client.open(`/student?id=${(await school.lesson('GS1D5')).id}`)
  await client.button('知道了').click()
  await expect.poll(client.route).toContain('/index')
})

it('enters although the lesson can’t be read at first, and shows what the student has done once that can be read', async ({
  rig,
  school,
}) => {
  const { phone, show, line, lessonId } = await presentAsTeacher(school, slides)
  // A second check-in of the same student, which does the work beforehand. The page has to learn
  // of the paper handed in and the mark on the board from the service.
  const own = await school.checkIn(student, seededLesson.inviteCode)
  await school.control('group', { lessonId, cat: 'random' })
  const { data } = await phone.get<{ paper: { paperId: number }[] }>('/api/v3/lesson/quiz/list')
  await phone.post('/api/v3/lesson/quiz/publish', { paperId: data.paper[0]!.paperId })
  const { quizzes } = await own.phone.get('/phone/calls/quizzes')
  const [{ id: quizId, questions }] = quizzes as [{ id: number; questions: object[] }]
  // One choice for each question, so that the paper is complete whatever its length.
  await own.phone.post('/phone/calls/hand-in', { quizId, choices: questions.map(() => 0) })
  const board = await phone.post<{ boardId: string }>('/api/v3/lesson/share/create_board_cover')
  const { boardId } = board.data
  line.send({ op: 'newboard', boardid: boardId, devwidth: 960, devheight: 540 })
  await own.phone.post('/api/v3/lesson/tag', { type: 0, objType: 1, objId: boardId, action: 0 })
  show(1)
  await line.next('slidenav')
  // Set before the student enters, so the cards have to come up without these readings. What they
  // would have told is awaited at the end.
  await school.fail('/api/v3/lesson/quiz/status', { status: 500 })
  await school.fail('/v/lesson/lesson_group_info', { status: 500 })
  await school.fail('/api/v3/lesson/tag/lesson', { status: 500 })
  await school.fail('/api/v3/lesson/basic-info', { status: 503 })
  const client = await rig.asStudent()
  expect(await typesOf(client)).toEqual([1, 1, CardType.GROUP, CardType.QUIZ, CardType.BOARD, CardType.SLIDE])
  const done = { isComplete: true }
  // Cards 2 to 4 are the grouping, the paper and the board; `slice` leaves out its end, so the
  // slide at 5 isn't compared.
  await expect
    .poll(async () => (await cardsOf(client)).slice(2, 5))
    .toMatchObject([done, done, { doubt: true }])
})

it('tells why a lesson can’t be entered, and leads home', async ({ rig, school }) => {
  const client = await rig.signedIn({ as: student })
  const { id } = await school.lesson(seededLesson.inviteCode)
  await school.fail('/api/v3/lesson/basic-info', { code: 50012 })
  await client.open(`/student?id=${id}`)
  await client.page.getByText('made to fail').waitFor()
  await client.button('知道了').click()
  await expect.poll(client.route).toBe('#/index')

  // It ends when the client has just read it.
  const teacher = await school.checkIn(seededLesson.teacher, seededLesson.inviteCode)
  const replies = await client.page.context().newCDPSession(client.page)
  // Holds back the reply that still calls the lesson open, ends the lesson, then lets the reply
  // through. Each paused request has to be continued, or the page would wait for it forever. Only
  // a GET ends the lesson, as the pattern may also catch other methods, such as a preflight.
  replies.on('Fetch.requestPaused', async ({ requestId, request }) => {
    if (request.method === 'GET') await teacher.phone.post('/api/v3/lesson/end')
    await replies.send('Fetch.continueRequest', { requestId })
  })
  const patterns = [{ urlPattern: '*/lesson/basic-info*', requestStage: 'Response' as const }]
  await replies.send('Fetch.enable', { patterns })
  await client.open(`/student?id=${id}`)
  await client.page.getByRole('alertdialog').getByText('下课啦！').waitFor()
  await client.button('知道了').click()
  await expect.poll(client.route).toBe('#/index')
})

it('tells an auditor once a day, who joins by code, what auditing means', async ({ rig }) => {
  const client = await rig.signedIn({ as: '李沐阳' })
  const { page } = client
  await client.button('加入课堂').click()
  await page.locator('.join-class input').fill('WL3C4')
  await page.keyboard.press('Enter')
  await page.locator('.auditor-tips button').click()

  await page.reload()
  // The tip can be ruled out only once the page is back in the lesson, since counting doesn't
  // wait.
  await waitForTimeline(client)
  expect(await page.locator('.auditor-tips').count()).toBe(0)
})

it('hands the lesson to an observing colleague and back, with never two presenters', async ({
  inLesson: owner,
  rig,
  school,
}) => {
  const { lessonId } = owner
  const observer = await rig.asStudent({ as: colleague })
  const presenters = () => school.connected(lessonId, 'addin')
  // The menu entry and the button that confirms share a name, so the second click is limited to
  // the dialog.
  const ask = async (client: ClientUnderTest) => {
    await chooseFromMore(client, '切换为老师')
    await client.button('切换为老师', client.page.locator('dialog')).click()
  }

  // An answer to a request that was never made.
  await school.control('push', {
    lessonId,
    role: 'student',
    message: { op: 'depriveaction', action: 'agree' },
  })
  // The stray consent above must have changed nothing: the observer still has to ask, and can
  // still be refused.
  await ask(observer)
  await owner.button('不同意').click()
  await observer.page.getByText(`${teacher}老师拒绝了您的夺权`).waitFor()
  await observer.button('知道了').click()

  // Danmu are turned on before the handover, so that each new presenter has to take that state
  // over.
  await dispatchInPage(owner, 'setSocketMsg', { op: 'turnondanmu', lessonid: lessonId })
  await observer.page.locator('.lesson-danmus').waitFor()
  for (const [from, to, name] of [
    [owner, observer, colleague],
    [observer, owner, teacher],
  ] as const) {
    await ask(to)
    await from.button('同意').click()
    await expect.poll(to.route).toContain('from=student')
    // Exactly one name may remain. Both names would mean that the former presenter had not let go.
    await expect.poll(presenters).toEqual([name])
    // The former presenter must be back as a student before the next round, in which that same
    // client asks.
    await waitForTimeline(from)
    // Danmu go on without the notice that they were turned on.
    expect((await to.window('danmulive')).url()).toContain('show=0')
  }
  // The service sends this of its own accord only when it has two presenters.
  const deprives = (await school.log()).filter(
    entry => entry.kind === 'out' && JSON.stringify(entry).includes('"deprive"'),
  )
  expect(deprives).toHaveLength(3)
})
