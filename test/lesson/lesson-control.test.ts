/*
 * Checks who controls a lesson when teachers compete for it, connections drop, the service refuses
 * or the lesson ends. The client under test plays the teacher, while a colleague checks in through
 * the school helper and exchanges messages on a connection of their own. The role of that
 * connection matters: 'addin' presents, 'student' only watches. Outcomes are read from the
 * client's route, the messages the colleague receives and the list of presenters at the service.
 */
import type { LessonLine } from '../../service/caller'
import type { ClientUnderTest } from '../support/client'
import { expect, it } from '../support/fixtures'
import { seededLesson } from '../support/lesson'
import { goOffline } from '../support/offline'
import type { School } from '../support/school'
import { showPdf } from '../support/slides'
import { pauseClock } from '../support/waiting'

const { inviteCode, teacher, colleague } = seededLesson

/**
 * Names whoever is connected in the presenting role; an empty list means that nobody presents.
 */
const presenters = async (school: School) => school.connected((await school.lesson(inviteCode)).id, 'addin')

/** The colleague watches the lesson and asks to take it over. */
async function askToTakeOver({ page }: ClientUnderTest, school: School): Promise<LessonLine> {
  // Connected as a student, the colleague doesn't appear among the presenters, so the lists below
  // show the teacher's connection alone.
  const { connect, lessonId } = await school.checkIn(colleague, inviteCode)
  const watching = await connect('student')
  await watching.next('hello')
  watching.send({ op: 'deprive', lessonid: lessonId, role: 'addin', name: colleague })
  await page.getByText(`${colleague}老师想要夺取课堂控制权`).waitFor()
  return watching
}

it('stays with the teacher who refuses to hand the lesson over', async ({ inLesson: client, school }) => {
  const watching = await askToTakeOver(client, school)
  await client.button('不同意').click()
  expect(await watching.next('depriveaction')).toMatchObject({ action: 'reject' })
  expect(await presenters(school)).toEqual([teacher])
})

it('goes to the colleague when the teacher agrees, and the client disconnects', async ({
  inLesson: client,
  school,
}) => {
  const watching = await askToTakeOver(client, school)
  await client.button('同意').click()
  expect(await watching.next('depriveaction')).toMatchObject({ action: 'agree' })
  // The colleague only watches, so an empty list proves that the client has given up its
  // connection.
  await expect.poll(() => presenters(school)).toEqual([])
  await expect.poll(client.route).not.toContain('/teacher?')
})

it('is left to the colleague who presents it already', async ({ rig, school }) => {
  const client = await rig.signedIn({ as: teacher })
  const { connect, lessonId } = await school.checkIn(colleague, inviteCode)
  const presenting = await connect('addin')
  await presenting.next('hello')
  // Without wakelesson the client has to respect the present presenter: it shows the student's
  // view and never sends a request to take over.
  await client.open(`/teacher?id=${lessonId}`)
  await expect.poll(client.route).toContain('/student')
  await expect.poll(() => presenters(school)).toEqual([colleague])
  expect(presenting.messages.map(({ op }) => op)).not.toContain('deprive')
})

it('stays with the teacher whose connection was lost, until the colleague who took over is answered', async ({
  inLesson: client,
  school,
}) => {
  // Gives the client slides that it could show to the class after the reconnect.
  await showPdf(client)
  const { connect, lessonId } = await school.checkIn(colleague, inviteCode)
  // Offline, so that the client can't reconnect before the colleague is there.
  const goOnline = await goOffline(client.page)
  // Ends the connection at the service, which frees the lesson for the colleague while the client
  // is offline.
  await school.control('cut', { lessonId })
  const presenting = await connect('addin')
  await presenting.next('hello')
  await goOnline()
  const refuse = client.button('不同意')
  await refuse.waitFor()
  // A third teacher's request is refused, so that the colleague's stays open.
  await school.push(lessonId, { op: 'deprive', lessonid: lessonId, userid: 4711, name: '孙老师' })
  const refusals = async () => (await school.received()).filter(({ op }) => op === 'depriveaction')
  // The third teacher is turned down without a question, and this is the only refusal so far; the
  // colleague's request still waits for an answer.
  await expect.poll(refusals).toMatchObject([{ userid: 4711, action: 'reject' }])
  // Until then the class stays on the colleague's slides, and in the colleague's roll call.
  const ops = () => presenting.messages.map(({ op }) => op)
  // Either message would already have taken the class away from the colleague.
  expect(ops().filter(op => ['showpresentation', 'closemask'].includes(op))).toEqual([])
  await refuse.click()
  expect(await presenting.next('depriveaction')).toMatchObject({ action: 'reject' })
  // Only after the refusal does the client show its own slides to the class again.
  await presenting.next('showpresentation')
  expect(await client.route()).toContain('/teacher?')
})

it('goes on for the class after a lost connection, also if a colleague has not answered who presents', async ({
  rig,
  school,
}) => {
  const client = await rig.signedIn({ as: teacher })
  const { connect, lessonId } = await school.checkIn(colleague, inviteCode)
  await (await connect('addin')).next('hello')
  // With wakelesson the client takes the lesson over although the colleague is presenting.
  await client.open(`/teacher?id=${lessonId}&wakelesson=true`)
  await client.page.getByText(inviteCode).first().waitFor()
  // The client was opened by hand here, so the ids that a client in a lesson carries are added for
  // showPdf.
  await showPdf(Object.assign(client, { lessonId, inviteCode }))
  const goOnline = await goOffline(client.page)
  await school.control('cut', { lessonId })
  const absent = await connect('addin')
  await absent.next('hello')
  await goOnline()
  // The colleague is asked but never answers. The slides have to follow all the same, or the class
  // would be left without them.
  await absent.next('deprive')
  await absent.next('showpresentation')
})

it('goes to the same teacher on another computer', async ({ inLesson: client, school }) => {
  const elsewhere = await school.checkIn(teacher, inviteCode)
  const other = await elsewhere.connect('addin')
  // For the same person the service reports 'self', so no consent is asked for.
  expect(await other.next('depriveaction')).toMatchObject({ action: 'self' })
  await client.page.getByText('您已在另一台电脑上进入本课堂').waitFor()
  await expect.poll(client.route).not.toContain('/teacher?')
  // A single entry shows that the old connection is gone and only the new one is left.
  await expect.poll(() => presenters(school)).toEqual([teacher])
})

it('is over when the service says so of this lesson, not of another one', async ({
  inLesson: client,
  school,
}) => {
  const { page, lessonId } = client
  // The message always travels on this lesson's connection; only the lessonid inside tells which
  // lesson it is about.
  const say = (op: string, lessonid: string) => school.push(lessonId, { op, lessonid })
  await say('lessonfinished', '1')
  await say('unheard-of', lessonId)
  // That the request is still shown and can be refused proves that neither message above ended the
  // lesson.
  await askToTakeOver(client, school)
  await client.button('不同意').click()
  await say('forcequit', lessonId)
  await page.getByText('下课啦！').waitFor()
  await expect.poll(client.route).toContain('#/index')
  await expect.poll(() => presenters(school)).toEqual([])
})

it('says why the check-in was refused, and connects on a retry', async ({ inLesson: client, school }) => {
  const { page, lessonId } = client
  // Leaves the lesson page, so that opening it again needs a new check-in.
  await client.open('/nonsupport')
  await client.button('返回').waitFor()
  await school.fail('/api/v3/lesson/checkin', { code: 50004, times: 2 })
  await client.open(`/teacher?id=${lessonId}`)
  await page.getByRole('alertdialog').getByText('made to fail').waitFor()
  await client.button('重试').click()
  await expect.poll(() => presenters(school)).toEqual([teacher])

  // One that has ended meanwhile is not entered again, though its token would still read it.
  await client.open('/nonsupport')
  await client.button('返回').waitFor()
  const { phone } = await school.checkIn(colleague, inviteCode)
  // Ended from the colleague's phone while the client is away from the lesson.
  await phone.post('/api/v3/lesson/end')
  await client.open(`/teacher?id=${lessonId}`)
  await client.button('重试').waitFor()
  expect((await client.state())['lesson']).toBeNull()
})

it('is never shown in place of another one that the service refuses', async ({
  inLesson: client,
  school,
}) => {
  const { page } = client
  const other = await school.lesson('WL3C4')
  await client.open('/nonsupport')
  await client.button('返回').waitFor()
  // Refuses the check-in to the other lesson while the client may still hold the record of the
  // first.
  await school.fail('/api/v3/lesson/checkin', { code: 50004 })
  await client.open(`/teacher?id=${other.id}`)
  await page.getByRole('alertdialog').getByText('made to fail').waitFor()
  // The first lesson's code must not show behind the error, or the teacher would take it for the
  // lesson just opened.
  expect(await page.getByText(inviteCode).count()).toBe(0)
  await client.button('重试').click()
  await page.getByText('WL3C4').waitFor()
})

/**
 * The two ages lie on either side of the limit below which the client leaves without asking.
 */
const ends = [
  { when: 'has just been started', started: 0, asks: false },
  { when: 'has run for a while', started: 31_000, asks: true },
]
it.for(ends)(
  'leads to the login page when the client $when and nobody is signed in',
  async (row, { inLesson: client, school }) => {
    const { page } = client
    await page.evaluate(`session.__APP_START_TIME__ = Date.now() - ${row.started}`)
    await school.control('sign-out', { person: teacher })
    // Any request will do; being refused is how the page learns that the session is gone.
    await page.evaluate('request.get(API.teacher.get_lesson)')
    if (row.asks) {
      await page.getByText('登录失效，请重新登录').waitFor()
      await client.button('确认').click()
    }
    await expect.poll(client.route).toContain('#/login')
    // The connection must close as well, or the teacher would go on presenting while signed out.
    await expect.poll(() => presenters(school)).toEqual([])
  },
)

it('is over for a teacher who had no connection when it ended', async ({ inLesson: client, school }) => {
  const { page, lessonId } = client
  const { phone } = await school.checkIn(colleague, inviteCode)
  // Offline first, so that the client can't reconnect before the lesson has ended and misses the
  // message about it.
  const goOnline = await goOffline(page)
  await school.control('cut', { lessonId })
  await phone.post('/api/v3/lesson/end')
  await goOnline()
  await page.getByText('下课啦！').waitFor()
  await expect.poll(client.route).toContain('#/index')
})

it('is left to the presenting colleague who rejects a resume', async ({ rig, school }) => {
  const client = await rig.signedIn({ as: teacher })
  const { connect, lessonId } = await school.checkIn(colleague, inviteCode)
  const presenting = await connect('addin')
  await presenting.next('hello')
  await client.open(`/teacher?id=${lessonId}&wakelesson=true`)
  const { userid } = await presenting.next('deprive')
  // The answer repeats the userid of the request, which tells whose request is rejected.
  presenting.send({ op: 'depriveaction', lessonid: lessonId, role: 'addin', userid, action: 'reject' })
  await expect.poll(() => presenters(school)).toEqual([colleague])
  await expect.poll(client.route).not.toContain('/teacher?')
})

it('can be ended after its record was replaced', async ({ inLesson: client, school }) => {
  // The new record holds nothing but id and title, so ending the lesson must not depend on other
  // fields.
  await client.dispatch('setLesson', { lessonId: client.lessonId, title: 'Replaced' })
  await client.page.getByText('Replaced').waitFor()
  await client.button('关闭').click()
  await client.button('结束授课', client.page.getByRole('dialog')).click()
  await expect.poll(client.route).toContain('#/index')
  // Read from the service, since leaving for the home page alone doesn't prove that the lesson
  // ended.
  expect((await school.lesson(client.lessonId)).endedAt).not.toBeNull()
})

it('reports no failure when it is ended just after a colleague ended it', async ({
  inLesson: client,
  school,
}) => {
  const { page } = client
  const { phone } = await school.checkIn(colleague, inviteCode)
  // Holds the three seconds before the page goes home by itself.
  await page.clock.install()
  await pauseClock(page)
  await phone.post('/api/v3/lesson/end')
  await page.getByText('下课啦！').waitFor()
  // The record is cleared before the teacher clicks, so the dialog has to cope with a lesson that
  // is no longer there.
  await expect.poll(async () => (await client.state()).lesson).toBeNull()
  await client.button('关闭').click()
  await client.button('结束授课', client.page.getByRole('dialog')).click()
  await expect.poll(client.route).toContain('#/index')
  expect(await page.getByText('结课失败').count()).toBe(0)
  expect(await client.requests('/api/v3/lesson/end')).toHaveLength(1)
})

it('can be left while a retry gets no answer', async ({ rig, school }) => {
  const client = await rig.signedIn({ as: teacher })
  await school.fail('/api/v3/lesson/checkin', { code: 50004 })
  await client.open(`/teacher?id=${(await school.lesson(inviteCode)).id}`)
  await client.button('重试').waitFor()
  // From here on a check-in is neither answered nor refused, so the retry below stays pending.
  await client.page.route('**/lesson/checkin', () => {})
  // Past the overlay's first timeout.
  await client.page.waitForTimeout(3000)
  await client.button('重试').click()
  await client.button('关闭').click()
  // Leaves without ending the lesson, and without waiting for the pending check-in.
  await client.button('暂不结束').click()
  await expect.poll(client.route).toContain('#/index')
})
