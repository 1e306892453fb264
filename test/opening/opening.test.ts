/*
 * Takes the dialog that starts a lesson through its outcomes: started, refused, resumed, or
 * overtaken by another step of the teacher. `openingDialog` gathers the locators and shared steps,
 * and the `opening` fixture hands it over with the dialog already open on the default course. The
 * tests then compare the route with the body of the last request to add a lesson. Where the order
 * of events matters, a test holds back the request or its answer and lets it go at a chosen
 * moment.
 */
import type { ClientUnderTest } from '../support/client'
import { expect, it as base } from '../support/fixtures'

/** The dialog that starts a lesson, and the steps that the journeys share. */
function openingDialog(client: ClientUnderTest) {
  const { page, button, route } = client
  // Exact, so that a longer label containing the name doesn't match as well.
  const picker = (name: string) => page.getByRole('combobox', { name, exact: true })

  // Visits another page first, so that home is entered anew even if the client is already there.
  // `onHome` runs when home is ready but the dialog is still closed, the moment to prepare a fault
  // for what the dialog reads on opening.
  async function openFromHome(onHome: () => Promise<unknown> = async () => {}): Promise<void> {
    await client.open('/nonsupport')
    await button('返回').waitFor()
    await client.open('/index')
    await button('开启授课').waitFor()
    await onHome()
    await button('开启授课').click()
    // The default course appears once the courses are loaded; choosing before that could be
    // overwritten.
    await expect.poll(() => picker('课程').inputValue()).toBe('高等数学')
  }

  // Enter takes the match that the search puts forward, so the search text has to be distinctive
  // enough.
  async function choose(name: string, search: string): Promise<void> {
    await picker(name).click()
    await page.keyboard.type(search)
    await page.keyboard.press('Enter')
  }

  // The locators are looked up at each use, so they can be made before the dialog exists. `start`
  // is limited to the dialog because home has a button with the same text. `requested` gives
  // undefined as long as nothing was asked for.
  return {
    page,
    button,
    route,
    picker,
    openFromHome,
    choose,
    start: button('开启授课', page.getByRole('dialog')),
    title: page.getByRole('textbox', { name: '标题' }),
    question: page.getByRole('alertdialog'),
    /** The body of the latest request to add a lesson. */
    requested: async () => (await client.requests('/api/v3/lesson/add')).at(-1)?.body,
  }
}

/**
 * Uses the same client as `signedIn`, so a test may ask for both and act on one window.
 */
const it = base.extend<{ opening: ReturnType<typeof openingDialog> }>({
  opening: async ({ signedIn }, use) => {
    const opening = openingDialog(signedIn)
    await opening.openFromHome()
    await use(opening)
  },
})

it('starts a lesson with the keyboard alone, and offers to go back to it', async ({ opening, school }) => {
  const { page, route, picker, title, start, question, choose, openFromHome, requested } = opening
  await picker('课程').focus()
  await page.keyboard.press('ArrowDown')
  await page.keyboard.type('数学')
  for (const key of ['ArrowDown', 'Enter']) await page.keyboard.press(key)
  expect(await picker('课程').inputValue()).toBe('数学建模社团')
  await title.fill('第一次活动')
  await page.keyboard.press('Enter')
  await expect.poll(route).toMatch(/^#\/teacher\?id=\d+&wakelesson=true&classroomId=\d+$/)
  // A course of no university has neither chapters nor check-in by code.
  expect(await requested()).toEqual({
    classroomId: expect.any(Number),
    title: '第一次活动',
    chapterId: null,
    sectionId: null,
  })
  // Kept for the end of the test: resuming must lead to this very lesson, with only the origin
  // added to the route.
  const lesson = route()

  // The running lessons can't be read when the dialog opens; they are asked for again at the start.
  await openFromHome(() => school.fail('/api/v3/classroom/on-lesson', { status: 500 }))
  await choose('课程', '建模')
  await start.click()
  await question.getByText('您在[数学建模社团-周末班]中开启的授课还未结束').waitFor()
  // Closing the question decides nothing. The next start has to ask it again.
  await question.getByRole('button', { name: '关闭' }).click()
  await start.click()
  // Exact, because the button that declines contains the same word.
  await question.getByRole('button', { name: '恢复', exact: true }).click()
  await expect.poll(route).toBe(`${lesson}&from=addin`)
})

it('ends no running lesson of its classes without a question', async ({
  signedIn: client,
  opening,
  school,
}) => {
  const { page, button, start, question, openFromHome, requested } = opening
  // Set in the client's state before the choice of clone classes is looked for.
  await client.dispatch('setFeatureFlags', { selectCloneClassroom: true })
  await page.getByText('选择克隆班').click()
  for (const course of ['数学建模社团', '线性代数']) await button(course).click()
  for (const name of ['周末班', '数据科学班']) await page.getByRole('checkbox', { name }).click()
  await button('确定').click()
  await page.getByText('当前已选2个克隆班').waitFor()
  // The ids come in the order in which the classes were ticked: first the one of the teacher's own
  // course, then the one taught together.
  const [clone, taughtTogether] = await page.evaluate(
    () => JSON.parse(localStorage['cloneClassroomsSelected']).cloneClassrooms as number[],
  )

  // Lessons begin on other computers while the dialog is open, and at the first start they can't be read.
  await openFromHome()
  const phone = await school.phoneOf('林晓燕')
  await phone.post('/api/v3/lesson/add', { classroomId: clone, title: '第一次活动' })
  const colleague = await school.phoneOf('陈志远')
  await colleague.post('/api/v3/lesson/add', { classroomId: taughtTogether, title: '答疑' })
  // Compared after each of the next two starts. An unchanged body means that no new lesson was
  // asked for, neither when the running lessons couldn't be read nor while the question is open.
  const before = await requested()
  await school.fail('/api/v3/classroom/on-lesson', { status: 500 })
  await start.click()
  await page.getByText('网络链接不畅，请稍后重试').waitFor()
  expect(await requested()).toEqual(before)

  await start.click()
  await question.getByText('有班级正在上课中，是否要夺权？').waitFor()
  expect(await requested()).toEqual(before)
  await question.getByRole('button', { name: '取消' }).click()
  // Declining still starts the lesson, but without the two classes that have one running. The
  // lesson begun on the phone must survive that.
  await expect.poll(requested).toMatchObject({ CloneClassrooms: [] })
  expect(await school.runningLessons()).toContain('第一次活动')
})

/**
 * Each row is the fault to inject plus the text expected for it. The last one has an HTTP status
 * and no code, and stands for failures without a text of their own.
 */
const refusals = [
  { code: 50091, says: '相关教学活动已完成，如需继续使用超大班开展授课' },
  { code: 50016, says: '找不到班级，请重新选择。' },
  { code: 50027, says: '您已不在该班级中，请重新选择。' },
  { code: 50094, says: '开课失败，标题中存在敏感词' },
  { status: 500, says: '开课失败，请重试' },
]
it('says why a lesson is refused, and keeps what was chosen', async ({ opening, school }) => {
  const { page, button, picker, title, start, choose } = opening
  await choose('班级', '2班')
  await title.fill('第二讲')
  // `says` is split off so that only the fault reaches the service. The texts all differ, so an
  // alert left from the previous row can't satisfy the next one.
  for (const { says, ...fault } of refusals) {
    await school.fail('/api/v3/lesson/add', { ...fault })
    await start.click()
    await page.getByRole('alert').getByText(says).waitFor()
    // The row without a code compares undefined with 50091 and so expects no help button either.
    expect(await button('查看帮助').count()).toBe(fault.code === 50091 ? 1 : 0)
  }
  expect([await picker('班级').inputValue(), await title.inputValue()]).toEqual(['2024级2班', '第二讲'])
})

it('makes a course and a class, and chooses them', async ({ opening: { page, button, picker, title } }) => {
  await title.fill('导论')
  await button('添加课程').click()
  // Markup in a name has to come back letter by letter in the picker.
  await page.getByLabel('课程名称').fill('<b>数据</b>与社会')
  await page.getByLabel('班级名称').fill('1班')
  await page.keyboard.press('Enter')
  await expect.poll(() => picker('课程').inputValue()).toBe('<b>数据</b>与社会')
  await button('添加班级').click()
  await page.getByLabel('班级名称').fill('2班')
  await button('确定').click()
  await expect.poll(() => picker('班级').inputValue()).toBe('2班')
  // The title was typed before the course and the class were made, and neither may reset it.
  expect(await title.inputValue()).toBe('导论')
})

it('starts a test lesson in a chapter, with check-in by code', async ({ opening }) => {
  const { page, button, route, start, question, openFromHome, requested } = opening
  const chapter = page.getByRole('group', { name: '所属章节' }).locator('input')
  await chapter.press('ArrowDown')
  // The arrow opens the list and moves the focus into it. The keys below would go to the input if
  // they were pressed earlier.
  await page.locator('[role=menuitem]:focus').waitFor()
  // Looking at the list chooses nothing yet.
  for (const key of ['ArrowDown', 'ArrowRight', 'ArrowLeft']) await page.keyboard.press(key)
  expect(await chapter.inputValue()).toBe('')
  await page.keyboard.press('Enter')
  // One step down, into the chapter and out again ends on this chapter, and Enter takes it.
  expect(await chapter.inputValue()).toBe('导数与微分')
  // The row counts, not only its text.
  await page.getByRole('menuitem', { name: '不定积分' }).click({ position: { x: 5, y: 5 } })
  expect(await chapter.inputValue()).toBe('不定积分')
  // A section inside the chapter just clicked, which is why the request carries both a chapterId
  // and a sectionId.
  await page.getByRole('menuitem', { name: '换元积分法' }).click()
  await page.getByText('开启动态二维码签到').click()
  await button('开启测试课').click()
  // The first click only asks for confirmation. The last button with this name in the dialog gives
  // it.
  await page.getByRole('dialog').getByRole('button', { name: '开启测试课' }).last().click()
  await expect.poll(route).toMatch('#/teacher')
  expect(await requested()).toMatchObject({
    chapterId: expect.any(Number),
    sectionId: expect.any(Number),
    informal: true,
    qrCodeState: 1,
  })

  // Of a lesson that is not resumed, only the choice of check-in by code is remembered.
  await openFromHome()
  await start.click()
  await question.getByRole('button', { name: '不恢复' }).click()
  await expect.poll(route).toMatch('#/teacher')
  // toEqual instead of toMatchObject, so a leftover `informal: true` would fail. The title is back
  // to the default made from the date, such as 3月7日授课.
  expect(await requested()).toEqual({
    classroomId: expect.any(Number),
    title: expect.stringMatching(/^\d+月\d+日授课$/),
    chapterId: null,
    sectionId: null,
    qrCodeState: 1,
  })
})

it('is a page of its own for the add-in, whose lesson it starts', async ({ signedIn: client, opening }) => {
  const { page, button, route, start, choose } = opening
  async function openPage(): Promise<void> {
    await client.open('/class-opening')
    // The title takes the focus when the courses have loaded.
    await page.locator('.class-opening.page').waitFor()
    // The page is there before its courses are, and choosing needs them.
    await expect.poll(() => opening.picker('课程').inputValue()).not.toBe('')
  }

  await openPage()
  await choose('课程', '线性代数')
  await choose('班级', '数据')
  // Closing it before the service has answered must not lead into the lesson later.
  let answer = () => {}
  // The promise's resolver is taken out into `answer`, so the request stays in the route handler
  // until the test calls it.
  const closed = new Promise<void>(resolve => (answer = resolve))
  await page.route('**/lesson/add', request => closed.then(() => request.continue()))
  await button('开启授课').click()
  await button('关闭').click()
  await expect.poll(route).toBe('#/index')
  // The wait begins before the request is let go, otherwise the response could pass unnoticed.
  const answered = page.waitForResponse('**/lesson/add')
  answer()
  await answered
  // The lesson was created after the teacher had closed the page, so the client has to end it
  // again.
  await expect.poll(() => client.requests('/api/v3/lesson/end')).toHaveLength(1)
  // That nothing happens can't be polled for. The pause gives a wrong change of route the time to
  // show.
  await page.waitForTimeout(300)
  expect(route()).toBe('#/index')

  await openPage()
  await choose('课程', '离散')
  await start.click()
  // Left open this time, the page leads into the lesson and marks it as started from the add-in.
  await expect.poll(route).toMatch(/^#\/teacher\?id=\d+&wakelesson=true&classroomId=\d+&from=addin$/)
})

it('ends a new lesson if another one was entered before the service had created it', async ({
  signedIn: client,
  opening: { page, route, start },
  school,
}) => {
  const running = await school.lesson('GS8E6')
  let answer = () => {}
  const entered = new Promise<void>(resolve => (answer = resolve))
  // Holds the request itself, so the service doesn't know of the new lesson until the other one
  // has been entered.
  await page.route('**/lesson/add', request => entered.then(() => request.continue()))
  await start.click()
  await client.open(`/teacher?id=${running.id}`)
  // Being connected proves that the other lesson was really entered, not just that the route
  // changed.
  await expect.poll(() => school.connected(running.id, 'addin')).toHaveLength(1)
  answer()
  await expect.poll(() => client.requests('/api/v3/lesson/end')).toHaveLength(1)
  // The newest lesson is the one created late, and it must be ended. The one that was entered
  // stays open, and the client stays in it.
  expect((await school.lessons()).at(-1)).toMatchObject({
    classroom: '2024级1班',
    endedAt: expect.any(Number),
  })
  expect((await school.lesson(running.id)).endedAt).toBeNull()
  expect(route()).toContain(running.id)
})

it('keeps a new lesson that was entered before the service had said that it is there', async ({
  signedIn: client,
  opening: { page, start },
  school,
}) => {
  let answer = () => {}
  const entered = new Promise<void>(resolve => (answer = resolve))
  // Unlike the test above, the request reaches the service at once and only the answer is held
  // back. The lesson thus exists before the client has heard of it.
  await page.route('**/lesson/add', async request => {
    const { host, pathname } = new URL(request.request().url())
    // Fetched by hand, the request needs the service's own address, with the original host moved
    // into the path: /lesson/add on host h is asked for under /_host/h/lesson/add.
    const response = await request.fetch({ url: `${client.service.address}/_host/${host}${pathname}` })
    await entered
    await request.fulfill({ response })
  })
  const before = (await school.lessons()).length
  await start.click()
  // The count tells when the service has the lesson, as the client can't know yet. After that the
  // newest entry is the one to enter.
  await expect.poll(async () => (await school.lessons()).length).toBe(before + 1)
  const { id } = (await school.lessons()).at(-1)!
  await client.open(`/teacher?id=${id}`)
  await expect.poll(() => school.connected(id, 'addin')).toHaveLength(1)
  answer()
  await page.waitForTimeout(500)
  // The late answer names the lesson that the client is already in, so it must not be ended as an
  // abandoned one.
  expect(await client.requests('/api/v3/lesson/end')).toEqual([])
})

it('resumes a clone classroom’s lesson with Enter, as its teacher', async ({ rig }) => {
  const client = await rig.signedIn({ as: '陈志远' })
  // Built by hand, since the `opening` fixture belongs to another account's client. `openFromHome`
  // isn't used either: it waits for a default course that need not be this teacher's.
  const { page, button, route, choose, title, question } = openingDialog(client)
  await button('开启授课').click()
  await expect.poll(() => page.getByRole('combobox', { name: '班级' }).inputValue()).not.toBe('')
  await choose('课程', '物理')
  await choose('班级', '克隆')
  await title.press('Enter')
  await question.waitFor()
  // Goes to the question, not to the title field, and its answer is to resume: the route leads
  // into the lesson.
  await page.keyboard.press('Enter')
  await expect.poll(route).toMatch(/^#\/teacher\?.*from=addin$/)
})
