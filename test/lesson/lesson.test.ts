/*
 * Checks how a lesson lives through interruptions: other pages, lost connections, failed requests,
 * a killed client and the teacher leaving or ending it. The service's view (who is connected, who
 * has checked in, what was requested) is compared with what the page shows. Tests about timing
 * install the page's clock, pause it and then move it with advance, so that delays can be checked
 * to the millisecond while sockets and requests run in real time. Because of that split, results
 * that depend on the network are mostly polled.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page, WebSocket } from 'playwright-core'
import type { ClientUnderTest } from '../support/client'
import { openCompanion } from '../support/companion'
import { expect, it } from '../support/fixtures'
import { enterLesson, seededLesson } from '../support/lesson'
import { cameraArgs } from '../support/media'
import { goOffline } from '../support/offline'
import { isRequest, type School } from '../support/school'
import { pauseClock } from '../support/waiting'

const { inviteCode, teacher, colleague } = seededLesson

/** The check-in list as the service gives it to a teacher. */
async function checkInList(school: School) {
  // The list is fetched with the colleague's phone, so calling this also checks the colleague in.
  // The page size of 200 leaves room for the 80 students expected below in one reply.
  const { phone } = await school.checkIn(colleague, inviteCode)
  type List = { totalNum: number; items: { name: string }[] }
  return (await phone.get<List>('/api/v3/lesson/checkin-list?page_size=200')).data
}

/** How many students have checked in, according to the page and to the service. */
async function attendance({ page }: ClientUnderTest, school: School) {
  const shown = await page.locator('.checkin output').innerText()
  // parseInt stops at the slash, so a text such as "75/80" gives 75.
  return { page: parseInt(shown), service: (await checkInList(school)).totalNum }
}

async function absentStudents(school: School): Promise<string[]> {
  // Matches people by name, so two students with the same name would count as one.
  const present = new Set((await checkInList(school)).items.map(({ name }) => name))
  const people = await school.people()
  return people
    .filter(({ name, occupation }) => occupation === 2 && !present.has(name))
    .map(({ name }) => name)
}

/** Enters the lesson and records every socket that the page opens. */
async function enterWatchingSockets(client: ClientUnderTest, school: School) {
  const sockets: WebSocket[] = []
  // Has to be registered before the lesson is entered, or the first socket would be missed.
  client.page.on('websocket', socket => sockets.push(socket))
  const { lessonId } = await enterLesson(client)
  async function cut(): Promise<void> {
    // The wait starts before the cut is requested, because the close event could otherwise pass
    // before anyone listens for it.
    const closed = sockets.at(-1)!.waitForEvent('close')
    await school.control('cut', { lessonId })
    await closed
    // The page hears of it a moment after DevTools does.
    await client.page.evaluate('request.get(API.user_info).catch(() => {})')
  }
  return { sockets, cut, connected: () => school.connected(lessonId) }
}

/** Advances the page's clock. The network still runs in real time. */
async function advance(page: Page, milliseconds: number): Promise<void> {
  await page.clock.runFor(milliseconds)
  // Fake timers may have started requests. This real pause gives their replies a chance to arrive
  // before the caller looks or moves the clock again.
  await sleep(50)
}

it('shows title, code and QR code', async ({ inLesson: { page } }) => {
  await page.getByText('第七讲 动量守恒').waitFor()
  const picture = page.getByRole('img', { name: '课堂二维码' })
  await expect
    .poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth))
    .toBeGreaterThan(100)
  // For the task bar.
  await page.reload()
  await expect.poll(() => page.title()).toBe('第七讲 动量守恒')
})

it('goes on under a page that opens over it', async ({ rig, school }) => {
  const client = await rig.signedIn({ as: teacher })
  const { page } = client
  const { sockets, connected } = await enterWatchingSockets(client, school)
  const lesson = page.getByText(inviteCode)
  const isOnTop = () =>
    lesson.click({ trial: true, timeout: 1000 }).then(
      () => true,
      () => false,
    )
  await client.open('/danmus')
  await expect.poll(isOnTop).toBe(false)
  await page.goBack()
  await expect.poll(isOnTop).toBe(true)
  // Still a single socket after going there and back: the lesson stayed connected underneath and
  // was not opened anew.
  expect(sockets).toHaveLength(1)
  expect(await connected()).toEqual([teacher])
})

it('is not left for a page that a message or an address names and that does not exist', async ({
  inLesson: { page, lessonId, open, route },
  school,
}) => {
  await school.push(lessonId, { op: 'postquizresult', quizid: 'no/such/quiz' })
  // The slashes in the id are escaped, so it remains one segment of the route and can't lead to
  // another page.
  await expect.poll(route).toBe('#/quizresult/no%2Fsuch%2Fquiz')
  await open('/no/such/page')
  await expect.poll(route).toBe('#/quizresult/no%2Fsuch%2Fquiz')
  await page.locator('.teacher-index').waitFor()
  expect(await school.connected(lessonId, 'addin')).toEqual(['陈志远'])
})

it('is not left by the mouse’s back button', async ({ inLesson: { page } }) => {
  // Playwright's own mouse offers only the left, right and middle buttons, so the back button is
  // sent through DevTools.
  const devtools = await page.context().newCDPSession(page)
  for (const type of ['mousePressed', 'mouseReleased'] as const) {
    await devtools.send('Input.dispatchMouseEvent', { type, x: 300, y: 200, button: 'back', clickCount: 1 })
  }
  // There is nothing to poll for when nothing should happen. A fixed wait gives an unwanted
  // navigation time to show.
  await page.waitForTimeout(300)
  expect(page.url()).toContain('/teacher?')
})

it('connects again after 1, 1, 1, 3, 11 and 1 seconds, and knows who came meanwhile', async ({
  rig,
  school,
}) => {
  const client = await rig.signedIn({ as: teacher })
  const { page } = client
  const { cut, connected } = await enterWatchingSockets(client, school)
  await page.clock.install()
  await pauseClock(page)
  const late = await absentStudents(school)
  for (const seconds of [1, 1, 1, 3, 11, 1]) {
    await expect.poll(connected).toEqual([teacher])
    await cut()
    // Checked in while the socket is down, so the page can't be told by a message and has to catch
    // up after it reconnects.
    await school.checkIn(late.pop()!, inviteCode)
    // Stops one millisecond short: for a delay of 3 seconds it runs 2999 ms, expects no
    // connection, then runs the last one and expects it.
    await advance(page, seconds * 1000 - 1)
    expect(await connected()).toEqual([])
    await advance(page, 1)
    await expect.poll(connected).toEqual([teacher])
    // Each round pops one name. With 5 students still absent, 75 must be listed.
    const count = 80 - late.length
    await expect.poll(() => attendance(client, school)).toEqual({ page: count, service: count })
  }
})

it('reconnects after two minutes offline, and shows who came although the first request for them fails', async ({
  rig,
  school,
}) => {
  const client = await rig.signedIn({ as: teacher })
  const { page } = client
  const { cut, connected } = await enterWatchingSockets(client, school)
  await page.clock.install()
  await pauseClock(page)
  const [late] = await absentStudents(school)
  const goOnline = await goOffline(page)
  await cut()
  await school.checkIn(late!, inviteCode)
  // Sixty steps of two seconds instead of one jump, so that attempts to reconnect get real time to
  // fail in between.
  for (let seconds = 0; seconds < 120; seconds += 2) await advance(page, 2000)
  expect(await connected()).toEqual([])
  // Set before the network returns, so that the first request for the list after reconnecting
  // meets the failure.
  await school.fail('/api/v3/lesson/checkin-list', { status: 503 })
  await goOnline()
  await expect.poll(connected).toEqual([teacher])
  // From here time runs by itself, so a retry that waits for a timer can happen without further
  // calls to advance.
  await page.clock.resume()
  await page.getByText(late!).waitFor()
})

it('gets later what the service could not tell at the start', async ({ rig, school }) => {
  const sources = ['user/config', 'classroom/basic-info', 'lesson/university-info']
  for (const path of sources) await school.fail(`/api/v3/${path}`, { status: 503 })
  const client = await rig.inLesson({ args: await cameraArgs('red') }) // waits for the class and its university
  await expect
    .poll(async () => (await client.state())['normalSet'])
    .toMatchObject({ show_presentation: 'all' })

  // Without its agent the companion has no name, wake word or commands.
  const agents = '/c27/online_courseware/lmr/agent/category_permission/'
  // Waits until the page has made its own request. Otherwise that one could meet the failure set
  // next, which is meant for the companion.
  await expect.poll(() => client.requests(agents)).toHaveLength(1) // the lesson page's own
  await school.fail(agents, { status: 503 })
  await openCompanion(client, school)
  const hasAgent = () => client.page.evaluate('Boolean(window.LectureAssistantCurrentAgent)')
  await expect.poll(hasAgent).toBe(true)
})

it('lists everybody once when the whole school comes at the same time', async ({
  inLesson: client,
  school,
}) => {
  const students = await absentStudents(school)
  // Every absent student checks in twice, all at once. Both sides must still count 80, so a
  // repeated arrival may not add a second entry.
  const twice = [...students, ...students]
  await Promise.all(twice.map(name => school.checkIn(name, inviteCode)))
  await expect.poll(() => attendance(client, school)).toEqual({ page: 80, service: 80 })
})

it('goes home while the lesson runs on, and sends nothing more about it', async ({
  inLesson: { page, button, lessonId },
  school,
}) => {
  const connected = () => school.connected(lessonId)
  await page.clock.install()
  await button('关闭').click()
  await button('暂不结束').click()
  await expect.poll(connected).toEqual([])
  await pauseClock(page)
  // Remembers the last log entry once the lesson's connection is gone, so that only later traffic
  // is examined.
  const before = (await school.log()).at(-1)!.n
  await advance(page, 70_000)
  const heard = await school.log(before)
  // Requests unrelated to the lesson may go on at home. What must be missing is any entry that is
  // no request, and any request with /lesson/ in its path.
  expect(heard.filter(entry => !isRequest(entry) || entry.path.includes('/lesson/'))).toEqual([])
  expect((await school.lesson(lessonId)).endedAt).toBeNull()
})

it('is resumed after the client was killed', async ({ inLesson: client, school }) => {
  await Promise.all((await absentStudents(school)).map(name => school.checkIn(name, inviteCode)))
  await client.kill()
  await client.start()
  await enterLesson(client)
  // Exactly one connection: nothing is left over from the client that was killed.
  await expect.poll(() => school.connected(client.lessonId)).toEqual([teacher])
  await expect.poll(() => attendance(client, school)).toEqual({ page: 80, service: 80 })
})

it('runs on when the service refuses to end it, and ends for everybody when it agrees', async ({
  inLesson: client,
  school,
}) => {
  const { page, button, lessonId } = client
  const connected = () => school.connected(lessonId)
  const end = async () => {
    await button('关闭').click()
    await button('结束授课', page.getByRole('dialog')).click()
  }
  await school.fail('/api/v3/lesson/end', { code: 60000 })
  await end()
  await page.getByText('结课失败，请重试').waitFor()
  // The page gives up its connection even though the service refused, so the lesson has to be
  // entered again below before a second try.
  await expect.poll(connected).toEqual([])
  expect((await school.lesson(lessonId)).endedAt).toBeNull()

  await enterLesson(client)
  const student = await (await school.checkIn(colleague, inviteCode)).connect('student')
  await student.next('hello')
  await end()
  await student.next('lessonfinished')
  // The colleague's socket stays open after the message; only the teacher's is gone.
  await expect.poll(connected).toEqual([colleague])
  await expect.poll(() => page.url()).not.toContain('/teacher?')
  expect((await school.lesson(lessonId)).endedAt).not.toBeNull()
})

it('announces a new lesson, and stops requesting its changing QR code after the teacher has left', async ({
  rig,
  school,
}) => {
  const client = await rig.signedIn({ as: teacher })
  const { page, button } = client
  const { classroomId, phone } = await school.checkIn(teacher, inviteCode)
  await phone.post('/api/v3/lesson/end')
  const { data } = await page.evaluate<{ data: { lessonId: string } }>(
    `request.post(API.index.add_lesson, { classroomId: ${classroomId}, title: '第八讲', qrCodeState: 1 })`,
  )
  const asked = async () => {
    const log = await school.log()
    return log.filter(entry => isRequest(entry) && entry.path.endsWith('/fetch-dynamic-invitation')).length
  }
  await page.clock.install()
  await client.open(`/teacher?id=${data.lessonId}&wakelesson=true`)
  await expect.poll(async () => (await school.lesson(data.lessonId)).announced).toBe(true)
  await pauseClock(page)
  await advance(page, 8000)
  await expect.poll(asked).toBe(2)
  await button('关闭').click()
  await button('暂不结束').click()
  await page.getByRole('listitem').first().waitFor()
  await advance(page, 70_000)
  // A timer still running every 8 seconds would have asked eight more times in these 70 seconds.
  expect(await asked()).toBe(2)
})
