/*
 * Drives the client's home page against a school service that the tests can both read and disturb.
 * A test acts through the page and then compares what it shows with the service's running lessons
 * or with the requests the client has sent. Failures are arranged with school.fail or a page route
 * before the action that should meet them. Results that take time are polled for, while a fixed
 * wait gives an unwanted reaction the chance to appear.
 */
import { deployment } from '@/shared/deployment'
import type { Reservation } from '@/shared/records/reservation'
import type { Page } from 'playwright-core'
import { expect, it } from '../support/fixtures'
import { seededLesson } from '../support/lesson'
import { confirmServer, openHome, signIn } from '../support/sign-in'

/**
 * Matches by contained text, so several cards can fit and callers often take the first. The
 * locator is evaluated anew on each use, which lets a poll see cards come and go.
 */
const card = (page: Page, text: string) => page.getByRole('listitem').filter({ hasText: text })

it('ends the lesson of the card and no other', async ({ rig, school }) => {
  const { page, button } = await rig.signedIn({ as: '陈志远' })
  const dialog = page.getByRole('alertdialog')
  // The titles of the running lessons, kept as the baseline for both attempts.
  const before = await school.runningLessons()
  const end = async () => {
    const lesson = card(page, '夜校班').first()
    await lesson.hover()
    await lesson.getByRole('button', { name: '更多' }).click()
    await button('结束授课').click()
    await dialog.getByRole('button', { name: '结束授课' }).click()
  }

  // Without a check-in the token may still name another lesson.
  await school.fail('/api/v3/lesson/checkin', { code: 50005 })
  // This attempt meets the refused check-in. The client has to give up then, since going on could
  // end the lesson that the token still names.
  await end()
  await page.getByText('结课失败，请重试').waitFor()
  expect(await school.runningLessons()).toEqual(before)

  // The failure was used up by the first attempt, so the same steps go through now.
  await end()
  // Comparing the whole list shows that exactly this title is gone; a check for its absence alone
  // would miss a second lesson that ended with it.
  await expect.poll(() => school.runningLessons()).toEqual(before.filter(title => title !== '第三讲 热力学'))
  await expect.poll(() => card(page, '夜校班').count()).toBe(0)
})

it('asks before it ends a lesson that a colleague presents, also for PowerPoint', async ({ rig, school }) => {
  const client = await rig.signedIn({ as: seededLesson.teacher })
  const { page, button, route } = client
  const dialog = page.getByRole('alertdialog')
  const { title } = await school.lesson(seededLesson.inviteCode)
  const colleague = await school.checkIn(seededLesson.colleague, seededLesson.inviteCode)
  // The connection as 'addin' is what makes the colleague the presenter; a check-in alone would
  // not.
  await colleague.connect('addin')

  await card(page, '物理实验班').first().hover()
  await card(page, '物理实验班').first().getByRole('button', { name: '更多' }).click()
  await button('结束授课').click()
  await dialog.getByText('赵敏老师正在授课').waitFor()
  // Cancelling has to leave the lesson running, because the steps below ask about it again.
  await dialog.getByRole('button', { name: '取消' }).click()

  // A new lesson in the class would end it too.
  await button('开启授课').click()
  await page.getByRole('combobox', { name: '课程', exact: true }).click()
  await page.keyboard.type('大学物理')
  await page.keyboard.press('Enter')
  // The page behind has a button with the same name, so the search is limited to the dialog.
  await button('开启授课', page.getByRole('dialog')).click()
  await dialog.getByText('赵敏老师正在您于[大学物理-物理实验班]中开启的课堂授课').waitFor()
  await dialog.getByRole('button', { name: '进入课堂' }).click()
  // Given a string, toMatch looks for a part of the route, so an id or query after it does no
  // harm.
  await expect.poll(route).toMatch('#/student')
  await client.open('/index')

  const addin = await rig.addin(client)
  // The message below names no lesson, so the id is put into the page's storage first.
  // JSON.stringify turns it into a quoted literal within the evaluated source.
  await page.evaluate(`localStorage.setItem('TaughtLesson', ${JSON.stringify(colleague.lessonId)})`)
  await addin.send({ op: 'endlesson' })
  await dialog.getByText('赵敏老师正在授课').waitFor()
  await dialog.getByRole('button', { name: '取消' }).click()
  // The service doesn't say who presents.
  await page.evaluate('window.WebSocket = function () { this.close = () => {} }')
  // The replaced WebSocket never opens or reports anything, so no presenter's name can arrive and
  // the question has to appear in its general wording.
  await addin.send({ op: 'endlesson' })
  await dialog.getByText('下次授课').waitFor()
  // Asking must not have ended anything yet; only the confirmation below does.
  expect(await school.runningLessons()).toContain(title)
  await dialog.getByRole('button', { name: '结束授课' }).click()
  await expect.poll(() => school.runningLessons()).not.toContain(title)
  expect(route()).toBe('#/index')
})

it('a scheduled lesson starts when it is due, with a question before, and not long before', async ({
  signedIn: { page, route, open },
  school,
}) => {
  const dialog = page.getByRole('alertdialog')
  // Limited to the list of appointments, since the same classroom can also have a card elsewhere
  // on the page.
  const start = (classroom: string) =>
    page
      .locator('.appoint-course-list')
      .getByRole('listitem')
      .filter({ hasText: classroom })
      .first()
      .getByRole('button', { name: '开始上课' })
      .click()

  // Too early by more than 30 minutes: the dialog only informs and offers no way to start.
  await start('2024级2班')
  expect(await dialog.textContent()).toContain('距上课时间超过30分钟，无法开启授课')
  await dialog.getByRole('button', { name: '知道了' }).click()

  await start('数据科学班')
  // Either number is accepted because a minute can turn over between the booking and the click.
  expect(await dialog.textContent()).toMatch(/本节课由陈志远预约，离预定时间还有(19|20)分钟，是否开启授课？/)
  const teacher = await school.phoneOf('陈志远')
  const list = await teacher.get<{ reservationList: Reservation[] }>('/api/v3/reservation/lesson/list')
  // Searches the list fetched above, so a reservation is still found here after it was cancelled.
  const booked = (classroom: string) =>
    list.data.reservationList.find(({ classroomName }) => classroomName === classroom)!
  // Cancelled from the phone while the question is open, so that the confirmation meets a record
  // that is gone.
  await teacher.post('/api/v3/reservation/lesson/cancel', { reservationId: booked('数据科学班').id })
  await dialog.getByRole('button', { name: '确认' }).click()
  await dialog.getByText('该预约记录已被删除').waitFor()
  await dialog.getByRole('button', { name: '知道了' }).click()

  // With a second lesson, the class of a colleague who has begun already would be in two.
  const { classroomId } = booked('2024级1班')
  await teacher.post('/api/v3/lesson/add', { classroomId, title: '答疑' })
  await start('2024级1班')
  await dialog.getByText('其他老师正在[高等数学-2024级1班]中授课').waitFor()
  await dialog.getByRole('button', { name: '进入课堂' }).click()
  await expect.poll(route).toMatch('#/student')
  // Entering the colleague's lesson left the reservation untouched, so it can be started from the
  // home page again, this time with the other answer.
  await open('/index')
  await start('2024级1班')
  await dialog.getByRole('button', { name: '开启授课' }).click()
  await expect.poll(() => school.runningLessons()).toContain('第八讲 不定积分')
  await expect.poll(route).toMatch(/^#\/teacher\?.*wakelesson=true/)
})

it('cancels one lesson of a series and leaves the others', async ({ signedIn: client }) => {
  const { page, button } = client
  const dialog = page.getByRole('alertdialog')
  // There is no first() here: the click fails if more than one card matches, so the series must
  // show as a single card.
  await card(page, '每周').getByRole('button', { name: '更多' }).click()
  await button('取消预约').click()
  // Switches the option that concerns the whole series, so that the confirmation covers this one
  // lesson.
  await dialog.getByText('同时取消该系列周期性课程').click()
  await dialog.getByRole('button', { name: '取消预约课' }).click()
  // The next one is more than a week away.
  await expect.poll(() => card(page, '每周').count()).toBe(0)

  // The body of the cancellation just sent identifies the reservation, and is reused to ask for
  // its status.
  const { body } = (await client.requests('/api/v3/reservation/lesson/cancel')).at(-1)!
  // Runs as source text in the page, where request and API can be reached, so the question goes
  // out the way the page's own requests do.
  const status = `request.get(API.index.reserve_lesson_status, ${JSON.stringify(body)})`
  expect(await page.evaluate(status)).toMatchObject({ data: { status: 0 } })
})

it('a double click on "Cancel" does not go into the lesson behind the question', async ({ rig }) => {
  const { page, button, route } = await rig.signedIn({ as: 'Emma Clarke' })
  const dialog = page.getByRole('alertdialog')
  await card(page, 'Exam preparation').waitFor()
  await page.getByText('Emma Clarke').first().hover()
  await button('Log out').click()
  // Measured before the click, because the button is gone once the first click has closed the
  // dialog.
  const { x, y } = (await dialog.getByRole('button', { name: 'Cancel' }).boundingBox())!
  // Clicking by position lets the second click land on whatever lies there by then. The delay is
  // the time between pressing and releasing the button.
  await page.mouse.dblclick(x + 10, y + 10, { delay: 40 })
  await page.waitForTimeout(500)
  expect(route()).toBe('#/index')
})

const refusals = [
  { code: 'NOBODY', says: '班级邀请码或课堂暗号不存在，请核实后重新输入' },
  { code: 'GS1D5', says: '老师已经下课了，您可以访问课堂报告查看授课记录。' },
  { code: 'EWT55', says: '该班级人数已达到系统上限，暂无法加入' },
  { code: 'EWM66', says: '老师已设定加入限制，当前班级不可加入' },
]
it('joins by code, and says what is wrong with one', async ({ signedIn: client }) => {
  const { page, button, route } = client
  await button('加入课堂').click()
  const field = page.getByLabel('课堂暗号')
  // The same field is used throughout, so a refusal must leave the form open and each message must
  // give way to the next.
  for (const { code, says } of refusals) {
    await field.fill(code)
    await field.press('Enter')
    await page.getByText(says).waitFor()
  }

  // Both keys are the input method's while it composes a word, also on macOS, where the page sees them by name.
  const tries = async () => (await client.requests('/api/v3/lesson/checkin')).length
  // The refused codes above may have sent check-ins too, so only the difference from here on
  // counts.
  const before = await tries()
  await field.fill('')
  // The composition of an input method can't be produced with the page's ordinary keyboard calls,
  // so the browser's debugging protocol is used.
  const keyboard = await page.context().newCDPSession(page)
  // The text is in the field but not committed yet; 5 puts the caret behind its five characters.
  await keyboard.send('Input.imeSetComposition', { text: 'EWS88', selectionStart: 5, selectionEnd: 5 })
  // Browsers report 229 as the key code while an input method handles a key. A page that looks
  // only at the name would take Enter for a submit and Escape for closing.
  for (const key of ['Enter', 'Escape']) {
    await keyboard.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key, windowsVirtualKeyCode: 229 })
  }
  await page.waitForTimeout(500)
  // No check-in was sent, and the field is still there with its text.
  expect([await tries(), await field.inputValue()]).toEqual([before, 'EWS88'])
  // Commits the composition, after which Enter belongs to the page again.
  await keyboard.send('Input.insertText', { text: 'EWS88' })
  await field.press('Enter')
  await expect.poll(route).not.toBe('#/index')
})

const byLink = (inviteCode: string) => ({ source: 6, inviteCode, joinIfNotIn: true })

it('joins the lesson of a link, whether the client is open or not, and ignores links that lead nowhere', async ({
  signedIn: client,
}) => {
  const { page, route } = client
  const joined = async () => (await client.requests('/api/v3/lesson/checkin')).map(({ body }) => body)
  const before = await joined()
  // This link has a foreign env and the next a code that is one character short; neither may cause
  // a check-in or leave the home page.
  await client.startAgain('lumora://join?env=3&code=EW6B3')
  await client.startAgain('lumora://join?env=0&code=EW6B')
  await page.waitForTimeout(300)
  expect(await joined()).toEqual(before)
  expect(route()).toBe('#/index')

  // With env and code both right the client joins. Its check-in is the first after the baseline
  // and so has the index before.length.
  await client.startAgain('lumora://join?env=0&code=EW6B3')
  await expect.poll(route).not.toBe('#/index')
  // The student's page then checks in by the lesson's id.
  expect((await joined())[before.length]).toEqual(byLink('EW6B3'))

  // Here the link is an argument of the launch itself instead of reaching a client that already
  // runs.
  await client.restart({ args: ['lumora://join?env=0&code=WL7A2'] })
  await expect.poll(joined).toContainEqual(byLink('WL7A2'))
})

it('shows the lists that are there while another one is slow, and keeps one that fails later', async ({
  client,
  school,
}) => {
  const { page, button } = client
  // The client isn't signed in yet, which leaves time to install the route before the home page
  // loads its lists.
  await confirmServer(client)
  const gaveUp: string[] = []
  // Also fires when the page gives up on a request, which is how a timeout is noticed here.
  page.on(
    'requestfailed',
    request => request.url().includes('on_lesson_courses') && gaveUp.push(request.url()),
  )
  await page.route('**/on_lesson_courses*', () => {}) // never answered
  await openHome(client)
  await card(page, '2024级3班').first().waitFor()
  // Otherwise the cards came only after the slow request had timed out.
  expect(gaveUp).toEqual([])

  // Both lists fail on the refresh, and the cards already shown must not be replaced by nothing.
  const lists = ['/api/v3/classroom/on-lesson', '/api/v3/reservation/lesson/list']
  for (const path of lists) await school.fail(path, { status: 502 })
  const before = await card(page, '2024级3班').count()
  await button('刷新').click()
  await page.waitForTimeout(300)
  expect(await card(page, '2024级3班').count()).toBe(before)
})

it('stays in a lesson when the home page’s request for the user fails late', async ({ rig }) => {
  const client = await rig.signedIn({ as: '陈志远' })
  const { page, button, route } = client
  // Leaves the home page, so that the return to it asks for the user again with the route below in
  // place.
  await client.open('/nonsupport')
  await button('返回').waitFor()
  // The executor of a promise runs at once, so the empty function is replaced before anybody can
  // call it. The initial value satisfies the type checker.
  let fail = () => {}
  const late = new Promise<void>(resolve => (fail = resolve))
  // The parameter hides the outer route function within this callback. Each request is held until
  // fail() is called and is then aborted.
  await page.route('**/user/basic-info', route => late.then(() => route.abort()))
  await client.open('/index')
  await card(page, '物理实验班').first().getByRole('button', { name: '进入课堂' }).click()
  await expect.poll(route).toMatch('#/teacher')
  // The lesson is open by now, so a handler left over from the home page would lead away from it.
  fail()
  await page.waitForTimeout(500)
  expect(route()).toMatch('#/teacher')
})

it('keeps the teacher signed in while the service fails for a moment', async ({
  signedIn: client,
  school,
}) => {
  const userInfo = '/api/v3/user/basic-info'
  // The request of the first start has to be over, or it could use up one of the failures or
  // distort the count.
  await expect.poll(async () => (await client.state())['user']).toBeTruthy()
  await school.fail(userInfo, { status: 500, times: 2 })
  const before = (await client.requests(userInfo)).length
  await client.restart()
  // Two failures and at least one further attempt make three new requests, hence more than before
  // + 2.
  await expect.poll(async () => (await client.requests(userInfo)).length).toBeGreaterThan(before + 2)
  await client.page.getByText('林晓燕').first().waitFor()
  expect(client.route()).toMatch(/^#\/(index)?$/)
})

it('leads to the login page when the session has expired, where the next user finds nobody’s accounts elsewhere', async ({
  signedIn: client,
  school,
}) => {
  const { page, route } = client
  const dialog = page.getByRole('alertdialog')
  const cookie = {
    name: 'account',
    value: 'lin',
    domain: deployment.wpsDocumentHost,
    path: '/',
    secure: true,
  }
  const accounts = async () => (await page.context().cookies()).filter(({ name }) => name === cookie.name)
  await expect.poll(async () => (await client.state())['outsideUser']).toBeTruthy()
  await page.context().addCookies([cookie])

  // Makes the client look as if it had run for long. Just after its start it would go to the login
  // page without asking.
  await page.evaluate('session.__APP_START_TIME__ = 0')
  await school.control('sign-out', { person: '林晓燕' })
  // The logout fails as well, and must not keep the client from reaching the login page.
  await school.fail('/api/v3/user/logout', { status: 500 })
  // Any request can be the one that is refused, including the page's own.
  await page.evaluate('request.get(API.user_info)')
  await dialog.getByText('登录失效，请重新登录').waitFor()
  await dialog.getByRole('button', { name: '确认' }).click()
  await expect.poll(route).toMatch('#/login')
  // The cookie outlasts the expired session; it is the sign-in of a different user that removes
  // it.
  expect(await accounts()).toHaveLength(1)

  await openHome(client, '陈志远')
  await expect.poll(accounts).toEqual([])
})

it('keeps a language that was chosen before the sign-in, and after a sign-out nobody is signed in', async ({
  signedIn: client,
  school,
}) => {
  const { page, button, route } = client
  const dialog = page.getByRole('alertdialog')
  const choose = async (language: string) => {
    await page.getByRole('combobox').click()
    await page.getByRole('option', { name: language }).click()
  }
  // The words are those of the menu entry and of the confirmation, in the language shown at that
  // moment.
  const signOut = async (words: [string, string]) => {
    await page.getByText('林晓燕').first().hover()
    await button(words[0]).click()
    await dialog.getByRole('button', { name: words[1] }).click()
    await expect.poll(route).toMatch('#/login')
  }
  await signOut(['退出', '确认'])
  await choose('English')
  await signIn(client)
  await client.open('/index')
  await button('Start Lesson').waitFor()
  // The choice made before the sign-in has to reach the account at the service, not just the page.
  await expect
    .poll(async () => (await client.requests('/api/v3/user/update-language')).at(-1)?.body)
    .toEqual({ language: 'en' })

  await signOut(['Log out', 'Confirm'])
  // On a shared computer somebody else may have chosen it.
  await client.dispatch('setNormalSet', { shareddesktop: true })
  await choose('简体中文')
  // The page is Chinese at this point, yet the account's English has to win after the sign-in, as
  // the button below shows.
  await signIn(client)
  await client.open('/index')
  await button('Start Lesson').waitFor()
  // Nor does it count once the computer is one teacher's own.
  await expect.poll(client.state).toMatchObject({ normalSet: { langHasChange: 0 } })
  await client.dispatch('setNormalSet', { shareddesktop: false })

  await signOut(['Log out', 'Confirm'])
  // What the service refuses is not for the next user's account.
  await choose('简体中文')
  await school.fail('/api/v3/user/update-language', { code: 50005 })
  await signIn(client)
  await client.open('/index')
  // 1 means that the refused choice is still pending; the sign-out that follows has to drop it.
  await expect.poll(client.state).toMatchObject({ normalSet: { langHasChange: 1 } })
  await signOut(['退出', '确认'])
  await expect.poll(client.state).toMatchObject({ normalSet: { langHasChange: 0 } })

  // A restart must not bring the session back.
  await client.restart()
  await expect.poll(route).toMatch('#/login')
})

it('changes the server by way of its login page, signed out of the old one even if it does not answer', async ({
  signedIn: client,
  school,
}) => {
  const { page, button } = client
  const dialog = page.getByRole('alertdialog')
  // The old server answers the logout with an error, but the change has to go on.
  await school.fail('/api/v3/user/logout', { status: 500 })
  await page.getByRole('complementary').getByRole('button', { name: '当前服务器' }).click()
  await button('Dravik·Lumora').click()
  await dialog.getByRole('button', { name: '确认' }).click()
  const lastHost = async (path: string) => (await client.requests(path)).at(-1)?.host
  await expect.poll(() => lastHost('/api/v3/user/login/pre-info')).toMatch(/^dravik/)
  // Read without polling: by the time the new server's login page asks for its data, the logout
  // must already have gone to the old one.
  expect(await lastHost('/api/v3/user/logout')).toMatch(/^www/)
  const cookies = async () => (await page.context().cookies()).map(({ name }) => name)
  // The session cookie must go on the client's side, as the service failed to end the session.
  await expect.poll(cookies).not.toContain('sid')
})

it('a list of lessons that could not be read says so, and can be read again', async ({
  signedIn: client,
  school,
}) => {
  await school.fail('/api/v3/classroom/on-lesson', { status: 502 })
  // An edition without lessons of older clients refuses their list each time.
  await school.fail('/v/course_meta/on_lesson_courses', { code: 50005, times: 9 })
  // The lists are read at the start, so the failures take effect with a restart.
  await client.restart()
  await client.page.getByText('加载失败').waitFor()
  // The 502 was meant for one request, while the older list is still refused. The retry must
  // succeed in spite of that.
  await client.button('重试').click()
  await card(client.page, '2024级3班').first().waitFor()
  expect(await client.page.getByText('加载失败').count()).toBe(0)
})

it('a link to another server leads there by way of the login page', async ({ signedIn: client }) => {
  const { page } = client
  await client.startAgain('lumora://join?env=4&code=WL7A2')
  await page.getByRole('complementary').getByText('Pellow·Lumora').waitFor()
  // The sign-in takes place at the server that the link named.
  await signIn(client, '林晓燕', 'pellow.lumora.example')
  await client.open('/index')
  // The code of the link must survive the sign-in, and the check-in must go to the new server.
  await expect
    .poll(async () => (await client.requests('/api/v3/lesson/checkin')).at(-1)?.host)
    .toMatch(/^pellow/)
})

it('reports the start-up times once', async ({ signedIn: client }) => {
  const reports = async () =>
    (await client.requests('/video-log/log/track/'))
      .map(({ body }) => (body as { data: { event: string } }).data)
      .filter(({ event }) => event === 'app_start')
  const time = expect.any(Number)
  // Matching against an array also demands its length, so a second report would fail here already.
  await expect
    .poll(reports)
    .toMatchObject([{ properties: { startupTime: time, appReadyTime: time, appShowTime: time } }])

  // Coming back to the home page shows it anew, which must not count as another start.
  await client.open('/nonsupport')
  await client.button('返回').click()
  await client.page.waitForTimeout(4000)
  expect(await reports()).toHaveLength(1)
})
