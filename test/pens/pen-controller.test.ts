/*
 * Runs the client with simulated pens and checks that what is written or ticked on paper reaches
 * the service, the screen and the saved strokes, also over restarts, crashes and outages. The
 * tests other than the last begin in `inPenLesson`; there `pens('write')` makes raw strokes and
 * `pens('mark')` ticks boxes by name. `penProblem` tells which problem the pens are working on,
 * and `bodies` reads from the request log what the client has sent. The last test covers the base
 * station on the settings page instead.
 */
import { readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { networkInterfaces } from 'node:os'
import { join } from 'node:path'
import { samplePdf } from '../../scripts/sample-pdf'
import { simulatedDevices } from '../../scripts/simulated-devices'
import { tick } from '../../stand-ins/pens/recordings'
import { useTile } from '../support/actions-bar'
import { slideNumbers } from '../support/addin'
import type { ClientUnderTest } from '../support/client'
import { blackboardOf } from '../support/blackboard'
import { chooseFile } from '../support/courseware'
import { openLibrary } from '../support/decks'
import { deadControls } from '../support/drag-regions'
import { expect, it } from '../support/fixtures'
import { drawLine, inkAt } from '../support/ink'
import { enterLesson, waitForTimeline } from '../support/lesson'
import { stateInPage } from '../support/page-store'
import { blot, inPenLesson, penLesson, penProblem, savedStrokes } from '../support/pens'
import { sendProblem } from '../support/problems'
import type { Rig } from '../support/rig'
import { showPdf } from '../support/slides'

const paths = {
  answer: '/api/v3/vote-machine/answer-lesson-problem',
  emoji: '/api/v3/vote-machine/send-emoji',
  pages: '/v/dot_matrix/dot_matrix_problem',
  create: '/api/v3/lesson/presentation/new',
  unlock: '/api/v3/lesson/problem/unlock',
  finish: '/api/v3/lesson/problem/finish',
}

/**
 * The bodies come back as a list, so a comparison with `toEqual` also checks how many requests
 * there were and in which order.
 */
const bodies = async (client: ClientUnderTest, path: string) =>
  (await client.requests(path)).map(({ body }) => body)

/**
 * The part of the lesson record that has to be the same before and after a free exercise.
 */
type Shown = { presentation: string; title: string; si: number }

/**
 * A stroke of a single point at a fixed height, so that strokes differ in x alone and are easy to
 * tell apart in the saved data.
 */
const strokeAt = (x: number) => [{ x, y: 500 }]

it('sends card answers and emoji, and keeps what is written over a restart', async ({ rig, school }) => {
  const lesson = await inPenLesson(rig)
  // The add-in joins a lesson that is already running. `Object.assign` extends the same object, so
  // `lesson` and `client` stay one client.
  const client = Object.assign(lesson, { addin: await rig.addin(lesson) })
  const { pens, addin } = client
  await addin.startShow()

  const choice = await sendProblem(client, slideNumbers.singleChoice)
  await penProblem(client)
  // Asks the service as the student would, from that student's phone, so it passes only if the
  // answer was stored under the right person and not merely sent.
  async function expectAnswer(name: string | undefined, result: string[]): Promise<void> {
    const { phone } = await school.checkIn(name!, penLesson.inviteCode)
    const answer = async () =>
      (await phone.get(`/api/v3/lesson/problem/fetch-answer?problem_id=${choice}`)).data
    await expect.poll(answer).toMatchObject({ result })
  }
  // The answer is expected to arrive all the same, so the client has to send it again after this
  // refusal.
  await school.fail(paths.answer, { status: 503 })
  // The student works it out on paper first, also where the card has its boxes.
  await pens('write', { pens: [1], strokes: [strokeAt(500), tick('D'), tick('SUBMIT'), tick('EMOJI_A')] })
  // Traced through: the first SUBMIT comes before any choice is marked, RESET takes back A, and B
  // is then submitted, which leaves ['B'].
  await pens('mark', { pens: [1], boxes: ['SUBMIT', 'A', 'RESET', 'B', 'SUBMIT', 'EMOJI_C'] })
  await expectAnswer(penLesson.students[0], ['B'])
  // The list must hold exactly one emoji. The EMOJI_A tick that was written earlier as a plain
  // stroke must therefore not have been sent.
  await expect.poll(() => bodies(client, paths.emoji)).toMatchObject([{ device_id: 'PEN-001', emoji: 'C' }])
  // This one reaches the service only after the restart.
  await client.page.route(`**${paths.answer}`, route => route.abort())
  // The wait starts before the boxes are marked because the request may go out at once. It ends
  // when the request is issued, even though the route aborts it.
  const sending = client.page.waitForRequest(`**${paths.answer}`)
  await pens('mark', { pens: [2], boxes: ['A', 'SUBMIT'] })
  await sending
  await client.button('收题').click()
  // The problem is closed here while the second pen's answer is still undelivered, so the client
  // has to keep it beyond the end of the problem.
  await expect.poll(() => stateInPage(client, 'device.currProblem')).toBe(null)

  const written = await sendProblem(client, slideNumbers.shortAnswer)
  await penProblem(client)
  await pens('write', { pens: [1], strokes: [strokeAt(500)] })
  await expect.poll(() => savedStrokes(client, written)).toEqual({ 'PEN-001': [strokeAt(500)] })

  await addin.stop()
  await client.restart()
  await enterLesson(client, penLesson.inviteCode)
  expect(await penProblem(client)).toBe(written)
  // The aborting route belonged to the page before the restart, so the answer can get through now.
  // The log also holds earlier answers, hence `toContainEqual`.
  await expect
    .poll(() => bodies(client, paths.answer))
    .toContainEqual(expect.objectContaining({ device_id: 'PEN-002', result: ['A'] }))
  await expectAnswer(penLesson.students[1], ['A'])
  await pens('mark', { pens: [1], boxes: ['EMOJI_D'] })
  // The same pen goes on writing on another page. Its new stroke must be added to the one saved
  // before the restart, not replace it.
  await pens('write', { pens: [1], page: '2.7', strokes: [strokeAt(900)] })
  await expect
    .poll(() => savedStrokes(client, written))
    .toEqual({ 'PEN-001': [strokeAt(500), strokeAt(900)] })

  // Another presentation takes the place of the one with the open problem.
  await showPdf(client)
  // The first problem was collected with the button. Nobody collected the second, so its request
  // must come from the change of presentation.
  await expect
    .poll(() => bodies(client, paths.finish))
    .toEqual([{ problemId: choice }, { problemId: written }])
  // One upload is expected in all, with an entry for each of the two pages that were written on.
  // The single-choice question adds none.
  await expect
    .poll(() => bodies(client, paths.pages))
    .toMatchObject([
      { export_data: { '1.1': expect.stringContaining('1.1.svg'), '2.7': expect.any(String) } },
    ])
})

/** A lesson with pens in which PowerPoint's first question is open. */
async function inQuestion(rig: Rig) {
  const lesson = await inPenLesson(rig)
  const client = Object.assign(lesson, { addin: await rig.addin(lesson) })
  await client.addin.startShow()
  await sendProblem(client, slideNumbers.singleChoice)
  return client
}

it('counts the answers to a question that was sent during an outage of the socket', async ({
  rig,
  school,
}) => {
  const client = await inQuestion(rig)
  await penProblem(client)
  // The refusals are in place before the cut. In the other order the client could reconnect in
  // between and the outage would never begin.
  await school.fail('/wsapp/', { drop: true, times: 1000 })
  await school.control('cut', { lessonId: client.lessonId })
  await client.button('收题').click()
  await expect.poll(() => stateInPage(client, 'device.currProblem')).toBe(null)

  await client.addin.press('go-to', { to: slideNumbers.vote })
  await client.button('发送题目').click()
  await client.button('发送', client.page.locator('.problem-select-time')).click()
  const second = await penProblem(client)
  // Six pens tick the same boxes, so six requests are due. The sixth student's answer is then
  // fetched as a sample.
  await client.pens('mark', { pens: [1, 2, 3, 4, 5, 6], boxes: ['B', 'SUBMIT'] })
  await expect.poll(() => client.requests(paths.answer)).toHaveLength(6)
  const { phone } = await school.checkIn(penLesson.students[5]!, penLesson.inviteCode)
  const answer = async () =>
    (await phone.get(`/api/v3/lesson/problem/fetch-answer?problem_id=${second}`)).data
  await expect.poll(answer).toMatchObject({ result: ['B'] })
  // Proves that the outage lasted to the end. With the socket back, the test would show nothing
  // about answers given without it.
  expect(await school.connected(client.lessonId, 'addin')).toEqual([])
})

it('counts what was ticked before it hears that a colleague has sent the question', async ({
  rig,
  school,
}) => {
  const client = await inQuestion(rig)
  const first = await penProblem(client)
  // `goTo` gives the id of the slide's problem, which the colleague's phone needs below to open
  // it.
  const second = await client.addin.goTo(slideNumbers.vote)
  const { phone } = await school.checkIn(penLesson.teacher, penLesson.inviteCode)
  // Three refused connections delay the client's return. Meanwhile the colleague ends the first
  // problem and opens the second, so the pens may tick while the client still takes the first for
  // the open one.
  await school.fail('/wsapp/', { drop: true, times: 3 })
  await school.control('cut', { lessonId: client.lessonId })
  await phone.post(paths.finish, { problemId: first })
  await phone.post(paths.unlock, { problemId: second, limit: -1 })
  await client.pens('mark', { pens: [1, 2, 3], boxes: ['B', 'SUBMIT'] })
  // The count is read for the second problem, so answers booked under the first would leave it
  // below three.
  const results = async () => (await phone.get(`/api/v3/lesson/problem/histogram?problem_id=${second}`)).data
  await expect.poll(results).toMatchObject({ finishedCount: 3 })
})

it('runs a free exercise in place of a show, brings that back, and stops at a refusal', async ({
  rig,
  school,
}) => {
  const lesson = await inPenLesson(rig)
  const client = Object.assign(lesson, { addin: await rig.addin(lesson) })
  const { page, button, pens, addin } = client
  const lessonRecord = async () => (await client.state())['lesson'] as Shown
  await addin.startShow()
  const open = await sendProblem(client, slideNumbers.singleChoice)
  // Checks the return in two places, the page's store and the lesson record. It waits for the
  // exercise to leave the screen first, since its own values would fail the comparison.
  async function expectRestored(show: string, { presentation, title, si }: Shown): Promise<void> {
    await page.locator('.free-exercises').waitFor({ state: 'detached' })
    await page.locator(show).waitFor()
    await expect.poll(() => stateInPage(client, 'presentation?.id ?? null')).toBe(presentation)
    await expect.poll(lessonRecord).toMatchObject({ presentation, title, si })
  }
  // Taken before the exercise starts, as the state that has to come back afterwards.
  const inAddin = await lessonRecord()

  await useTile(client, '课堂互动', '纸笔随堂练')
  await page.getByRole('heading', { name: '纸笔随堂练' }).waitFor()
  // The exercise opens a problem of its own. Reading the id too early would give the question that
  // is still open, so the test waits until it differs.
  await expect.poll(() => penProblem(client)).not.toBe(open)
  const exercise = await penProblem(client)
  await pens('write', { pens: [2], strokes: [strokeAt(500)] })
  await expect.poll(() => savedStrokes(client, exercise)).toEqual({ 'PEN-002': [strokeAt(500)] })

  // The board reloads at the moment when the running problem's logs are closed.
  const answers = page.locator('.answers')
  await pens('write', { pens: [2], strokes: [blot] })
  await button('作答情况').click()
  // Samples one point inside the blot. It has to be black both before and after the collection.
  const ink = () => inkAt(answers.locator('.strokes'), [100, 100])
  await expect.poll(ink).toEqual(['#000000'])
  await button('收题', answers).click()
  await answers.locator('.pager').waitFor()
  // The pager and the new scale show that the board has been drawn again. Ink read before that
  // could still be the earlier drawing.
  await expect.poll(() => answers.locator('.paper').getAttribute('style')).toContain('scale(3)')
  expect(await ink()).toEqual(['#000000'])
  await button('退出', answers).click()

  await button('结束练习').click()
  await expectRestored('.teacher-index.addin-screening', inAddin)
  // The open question is finished first, to make room for the exercise, and then the exercise
  // itself. Ending an exercise that is already collected must not send a third request.
  await expect
    .poll(() => bodies(client, paths.finish))
    .toEqual([{ problemId: open }, { problemId: exercise }])

  await addin.press('end-show')
  await page.locator('#J_addin').waitFor({ state: 'detached' })
  const file = join(await rig.folder(), '机械振动.pdf')
  await writeFile(file, samplePdf(3))
  await client.dispatch('setHasOpenedCourseware', true)
  await useTile(client, '课件', '本地课件')
  await chooseFile(client, file)
  await page.getByText('课件准备完毕').waitFor()
  // As if it had been on a USB stick.
  await rm(file)
  await button('开始上课').click()
  await page.locator('.teacher-index.lessoning').waitFor()
  await page.keyboard.press('ArrowRight')
  await expect.poll(lessonRecord).toMatchObject({ si: 2 })
  // Recorded on the second slide, so a return to the start of the PDF would not pass for a
  // restored lesson.
  const inPdf = await lessonRecord()
  const next = join(await rig.folder(), '光的干涉.pdf')
  await writeFile(next, samplePdf(2))
  // The address of the PDF on screen is the one that passes the route at once. Another chosen file
  // has to wait until `read` is called.
  const shown = await stateInPage(client, 'pdfURL.url')
  // The promise's executor runs at once, so `read` is the real resolver before anything can call
  // it. The empty function only gives the variable a value until then.
  let read = () => {}
  const slowDrive = new Promise<void>(resolve => (read = resolve))
  await page.route('**/chosen/**', async route => {
    if (route.request().url() !== shown) await slowDrive
    await route.continue()
  })
  // The first round refuses to create the exercise's presentation, the second creates it but
  // refuses to open its problem. Both must end in the same message and lead back to the PDF.
  for (const path of [paths.create, paths.unlock]) {
    await school.fail(path, { code: 1 })
    await useTile(client, '课堂互动', '纸笔随堂练')
    await page.getByText('练习未能开始').waitFor()
    // In the second round a new PDF is chosen while its file is held back, so ending the exercise
    // must still bring back the old one.
    if (path === paths.unlock) {
      await useTile(client, '课件', '本地课件')
      await chooseFile(client, next)
    }
    await button('结束练习').click()
    // The slide must return as a blob image although the PDF's file was deleted before the lesson
    // began.
    await expectRestored('.teacher-index.lessoning .lesson-content img[src^="blob:"]', inPdf)
  }
  // The slide's problem, the exercise's, and the one that was refused.
  expect(await client.requests(paths.unlock)).toHaveLength(3)
  // Both requests date from the first exercise. The refused ones never had an open problem, so
  // there is nothing more to finish.
  expect(await client.requests(paths.finish)).toHaveLength(2)
  // Lets the second PDF load. Its title then appears beside the lesson, and the lesson moves on to
  // it when the button is clicked.
  read()
  await page.getByRole('complementary').getByRole('heading', { name: '光的干涉.pdf' }).waitFor()
  await button('开始上课').click()

  // A deck that is still loading when the exercise ends takes the place of the PDF once it is there.
  await useTile(client, '课堂互动', '纸笔随堂练')
  await button('作答情况').waitFor()
  await school.control('deck', { title: '单摆', slides: [{ Shapes: [] }] })
  await openLibrary(client)
  // The same kind of gate as for the slow PDF, here for the request that loads the deck.
  let load = () => {}
  const loaded = new Promise<void>(resolve => (load = resolve))
  await page.route('**/collection_info/**', route => loaded.then(() => route.continue()))
  await page.locator('.deck-card').getByText('单摆', { exact: true }).dblclick()
  // The deck is still held back at this point, so the PDF has to come back first. It gives way
  // after `load` has run.
  await button('结束练习').click()
  await page.locator('.teacher-index.lessoning .lesson-content').waitFor()
  load()
  await button('开始上课').click()
  await page.locator('.lesson-collection.full').waitFor()

  // Nobody could collect it after the teacher has left, also if the blackboard covers it then.
  await useTile(client, '课堂互动', '纸笔随堂练')
  await button('作答情况').waitFor()
  const last = await penProblem(client)
  await client.dispatch('setPaintEventMsg', { event: 3 })
  await blackboardOf(client).root.waitFor()
  // The colleague's request arrives while the exercise's problem is open and the blackboard covers
  // it. Agreeing must still finish that problem.
  await school.control('take-over', { lessonId: client.lessonId })
  await button('同意').click()
  await expect.poll(() => bodies(client, paths.finish)).toContainEqual({ problemId: last })
})

it('goes on with a free exercise after a crash and under the blackboard and the roll call, and leaves it to a colleague', async ({
  rig,
  school,
}) => {
  const client = await inPenLesson(rig)
  const { button, pens } = client
  await useTile(client, '课堂互动', '纸笔随堂练')
  const exercise = await penProblem(client)
  await pens('write', { pens: [1], strokes: [blot] })
  await expect.poll(() => savedStrokes(client, exercise)).toEqual({ 'PEN-001': [blot] })
  // The strokes are known to be saved by now. A kill gives the client no chance to write down
  // anything that is still in memory.
  await client.kill()

  await client.start()
  await enterLesson(client, penLesson.inviteCode)
  expect(await penProblem(client)).toBe(exercise)
  await button('作答情况').waitFor()
  await client.dispatch('setPaintEventMsg', { event: 3 })
  const board = blackboardOf(client)
  await board.root.waitFor()
  // The exercise's header, which moves the window, lies below the board's buttons and this stroke.
  expect(await deadControls(client.page)).toEqual([])
  // The line runs from x 300 to 400 at a height of 20, so the point sampled next, 350, is its
  // middle.
  await drawLine(client.page, [300, 20], [400, 20])
  await expect.poll(() => inkAt(board.canvas, [350, 20])).toEqual(['#000000'])
  await board.press('缩小')
  // It stays in reach behind the small blackboard, which the roll call closes.
  await button('作答情况').click({ trial: true })
  await useTile(client, '课堂互动', '随机点名')
  await button('关闭', client.page.locator('.rollcall')).click()
  const answers = () => client.page.locator('.answers')
  // Runs before the collection and again after the second crash, so the same blot has to be drawn
  // from the running problem and from the collected one.
  async function expectAnswers(): Promise<void> {
    await button('作答情况').click()
    await expect.poll(() => inkAt(answers().locator('.strokes'), [100, 100])).toEqual(['#000000'])
  }
  await expectAnswers()
  await button('收题', answers()).click()
  await answers().getByText('作答结束').waitFor()
  // The browser writes down a few seconds later which problems were sent.
  const storage = join(client.profile, 'client/browser/Default/Local Storage/leveldb')
  // The files are binary. In latin1 each byte becomes one character, so no byte is lost in
  // decoding, and `String` joins the contents into one text to search.
  const stored = async () =>
    Promise.all((await readdir(storage)).map(file => readFile(join(storage, file), 'latin1'))).then(String)
  // Up to four characters of any kind may stand between the name and the id, and the `s` flag lets
  // line breaks count among them. A kill before this entry is stored would lose it.
  await expect.poll(stored).toMatch(new RegExp(`unlockedproblem.{1,4}${exercise}`, 's'))
  await client.kill()

  // The papers may be under discussion.
  await client.start()
  await enterLesson(client, penLesson.inviteCode)
  await expectAnswers()
  await button('退出', answers()).click()
  await button('结束练习').click()
  await expect.poll(() => bodies(client, paths.finish)).toEqual([{ problemId: exercise }])
  // One creation over two crashes shows that the exercise was resumed each time and not begun
  // anew.
  expect(await client.requests(paths.create)).toHaveLength(1)

  // A second exercise, so that the colleague takes over while one is running. The client must then
  // leave the lesson for the timeline.
  await useTile(client, '课堂互动', '纸笔随堂练')
  await button('作答情况').waitFor()
  await school.control('take-over', { lessonId: client.lessonId })
  await button('同意').click()
  await waitForTimeline(client)
})

it('finds the base station and sets its address', async ({ rig }) => {
  // Stands in for the real `pkexec`, so no rights are needed and no address of this machine
  // changes. It returns a function that gives the recorded arguments.
  const calls = await rig.fakeProgram('pkexec')
  const station = join(await rig.folder(), 'mac')
  // The file does not exist yet, which is why the first detection has to report 未连接.
  const client = await rig.client({ env: { ...simulatedDevices(), SIMULATED_STATION: station } })
  const { page, button } = client
  await client.open('/regular-set')
  await button('检测').click()
  await page.getByText('未连接').waitFor()

  // The station is given the hardware address of one of this machine's own interfaces, so the
  // client has to find the interface by it and pass its name on.
  const [name, entries] = Object.entries(networkInterfaces())[0]!
  await writeFile(station, entries![0]!.mac)
  await button('检测').click()
  await page.getByText('已连接').waitFor()
  await button('授权').click()
  // `arrayContaining` looks for these three arguments wherever they stand and accepts others
  // beside them.
  await expect
    .poll(calls)
    .toEqual(expect.arrayContaining(['netsh', `name=${name}`, 'address=192.168.234.10']))
})
