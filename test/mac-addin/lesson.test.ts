/*
 * Teaches lessons whose slides come from PowerPoint through an add-in on macOS, which the tests
 * operate as a teacher would. An edit travels from the add-in to the client, on to the service and
 * from there to the phones, and the tests wait until both ends agree. A test that begins inside a
 * lesson first waits until the add-in knows the lesson's id, and only then starts a show. Slides
 * are compared by their pictures as well as by number, so a right number with a wrong picture is
 * noticed.
 */
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { SlideStatus } from '@/shared/constants'
import { deployment } from '@/shared/deployment'
import type { AddinSlide } from '@/shared/records/addin'
import type { Presentation } from '@/shared/records/presentation'

import { slideNumbers, type AddinUnderTest } from '../support/addin'
import type { ClientUnderTest } from '../support/client'
import { openLibrary, showDeck } from '../support/decks'
import { expect, it } from '../support/fixtures'
import { expectUnwritten } from '../support/secrets'
import { enterLesson, seededLesson, type Lesson } from '../support/lesson'
import { pageStore } from '../support/page-store'
import { penLesson } from '../support/pens'
import type { School } from '../support/school'
import { showPdf } from '../support/slides'

/**
 * The client takes its platform from this variable, so its macOS side runs whatever system the
 * tests are on.
 */
const mac = { env: { LUMORA_PLATFORM: 'darwin' } }

/** The pictures that the class has, slide by slide. */
async function classPictures(client: ClientUnderTest & Lesson, school: School): Promise<string[]> {
  // Until a presentation is shown the lesson names none. The empty list lets callers go on polling
  // instead of failing.
  const { presentation } = (await client.state())['lesson'] as { presentation?: string }
  if (!presentation) return []
  // The slides are fetched as a phone in the class, so the result is what the service hands out
  // and not what the client believes it has sent.
  const { phone } = await school.checkIn('Priya Nair', client.inviteCode)
  const path = `/api/v3/lesson/presentation/fetch?presentation_id=${presentation}`
  const { data } = await phone.get<Presentation>(path)
  const { host } = new URL(deployment.objectStorage.public)
  return Promise.all(
    data.slides.map(async ({ cover }) => {
      // A slide without a picture keeps its place as an empty text, or all those behind it would
      // move up by one.
      if (!cover) return ''
      const { pathname } = new URL(cover)
      // The picture is fetched through the client's service, with the storage's host as part of
      // the path: /a/b.png on that host becomes /_host/, the host and then /a/b.png.
      return (await fetch(`${client.service.address}/_host/${host}${pathname}`)).text()
    }),
  )
}

/** The class has the slides of the active presentation, in its order and as they look now. */
async function expectSameSlides(
  client: ClientUnderTest & Lesson,
  addin: AddinUnderTest,
  school: School,
): Promise<void> {
  /** Each of the class's slides as the number of the PowerPoint slide that looks like it. */
  const numbers = async (): Promise<[number[], number[]]> => {
    // PowerPoint counts slides from 1, hence the additions. With own pictures a, b, c, a class
    // that shows a, c and an unknown picture gives [1, 3, 0], since `indexOf` answers -1 for the
    // last. No two slides may look alike: the second would be reported under the number of the
    // first, and the lists would never agree.
    const { steps } = await addin.state()
    const own = await Promise.all(steps.map((_, n) => addin.picture(n + 1)))
    const shown = await classPictures(client, school)
    return [shown.map(picture => own.indexOf(picture) + 1), own.map((_, n) => n + 1)]
  }
  // A mismatch returns the class's list instead of false, so a failed poll shows which slides are
  // out of place. Callers must therefore compare with true, as a list counts as true in a
  // condition.
  const isSame = async () => {
    const [shown, all] = await numbers()
    return shown.join() === all.join() || shown
  }
  // PowerPoint is asked about one slide after the other, which takes a busy machine longer than any single step.
  const countCalls = async () => (await addin.received()).filter(({ op }) => op !== 'Xintiao').length
  let calls: number
  do {
    calls = await countCalls()
    // A round ends when a further call has come in or the slides agree. The time limit of the poll
    // thus applies to a stretch without progress and not to the whole comparison. Calls named
    // `Xintiao` are left out of the count, so they cannot pass for progress.
    await expect.poll(async () => (await countCalls()) > calls || isSame()).toBe(true)
  } while ((await isSame()) !== true)
}

it('keeps each picture on its own slide, whatever is edited when', async ({ rig, school }) => {
  const client = await rig.inLesson(mac)
  const addin = await rig.addin(client)

  await addin.until(({ lessonId }) => lessonId)
  await addin.press('start-show')
  // The third update shows that the first pass over the slides has begun, so the edits below fall
  // into it and not before it.
  await expect.poll(async () => (await addin.received('UpdateSlide')).length).toBeGreaterThan(2)
  await addin.press('delete-slide', { to: 1 })
  await addin.press('insert-slide', { to: 3 })
  await addin.press('move-slide', { from: 9, to: 2 })
  // A trial click waits until the button can be clicked, but does not click it.
  await client.button('开始上课').click({ trial: true })

  // The teacher turns the slide in the same moment in which the show is entered.
  const problem = 6
  // While the add-in stands still for half a second, both the entering of the show and the turn to
  // slide 6 are outstanding at once.
  await addin.press('freeze', { milliseconds: 500 })
  await addin.press('enter-show')
  await addin.press('go-to', { to: problem })
  await expectSameSlides(client, addin, school)
  await client.button('发送题目').click()
  await client.button('发送', client.page.getByRole('dialog')).click()
  await client.button('收题').waitFor()

  // The next edit comes while the slides after a changed problem are still being compared.
  const before = (await addin.received()).length
  await client.dispatch('sendMacAddinMsg', { op: 'setscore', score: 3 })
  // Only calls made after the score was set are looked at. Once slide 7 appears among their
  // parameters, the comparison has gone past the changed problem on slide 6.
  const compared = async () => (await addin.received()).slice(before).flatMap(({ parameters }) => parameters)
  await expect.poll(compared).toContain(problem + 1)

  // The class stays on the slide that PowerPoint shows.
  await addin.press('insert-slide', { to: 1 })
  await addin.press('insert-slide', { to: 2 })
  await addin.press('move-slide', { from: 12, to: 4 })
  await addin.press('delete-slide', { to: 10 })
  await expectSameSlides(client, addin, school)
  // The edits have moved the slide that shows, so its number is read back from the add-in.
  const { slide } = await addin.state()
  await expect.poll(async () => (await client.state())['lesson']).toMatchObject({ si: slide })
  // The set has a single member only if all slides share one status, so one slide left behind is
  // enough to keep the poll waiting.
  const statuses = async () => {
    const { slides } = (await client.state())['addin'] as { slides: AddinSlide[] }
    return new Set(slides.map(({ status }) => status))
  }
  await expect.poll(statuses).toEqual(new Set([SlideStatus.UPDATEPRESENTATION]))

  // The problem's clock goes on when its slide moves, and the phones learn its number.
  const remote = await (await school.checkIn(seededLesson.teacher, client.inviteCode)).connect('student')
  // The greeting shows that the connection stands. An edit made earlier could be announced before
  // the phone is listening.
  await remote.next('hello')
  await addin.press('insert-slide', { to: 1 })
  expect(await remote.next('slidenav')).toMatchObject({ slide: { si: slide + 1 } })
  await expect.poll(async () => (await client.state())['lesson']).toMatchObject({ si: slide + 1 })
  await client.button('收题').waitFor()

  // The next slide follows one that is deleted while it shows.
  const { slides } = (await client.state())['addin'] as { slides: AddinSlide[] }
  await addin.press('go-to', { to: 2 })
  await addin.press('delete-slide')
  // The list counts from 0 and was read before the deletion: `slides[2]` was the third slide and
  // is number 2 once the second is gone.
  await expect.poll(async () => (await client.state())['lesson']).toMatchObject({ si: 2, sid: slides[2]!.id })
})

it('keeps presentations apart whose slides have the same ids, and takes up one that was edited in between', async ({
  rig,
  school,
}) => {
  const client = await rig.inLesson(mac)
  const { button } = client
  const addin = await rig.addin(client)
  const lesson = async () => (await client.state())['lesson']
  await addin.until(({ lessonId }) => lessonId)
  /** Starts a presentation's show, until the class has its slides. */
  async function show(presentation: number): Promise<void> {
    await addin.press('start-show', { presentation })
    // The title is asked for at each show, because the test saves presentations under new names
    // along the way.
    const { title } = await addin.state()
    await client.page.getByRole('heading', { name: title, exact: true }).waitFor()
    await button('开始上课').click()
    await client.page.locator('#J_addin').waitFor()
    await expectSameSlides(client, addin, school)
  }
  // Waits until the slides have left the page. Otherwise the next `show` could find this element
  // still there and take it for its own.
  async function endShow(): Promise<void> {
    await addin.press('end-show')
    await client.page.locator('#J_addin').waitFor({ state: 'detached' })
  }

  await show(1)
  const problem = slideNumbers.singleChoice
  await addin.press('go-to', { to: problem })
  await button('发送题目').click()
  await button('发送', client.page.getByRole('dialog')).click()
  await button('收题').waitFor()
  await endShow()

  await show(2)
  await endShow()

  await addin.press('save-as', { title: '阻尼振动（周四班）' })
  await addin.press('insert-slide', { presentation: 1, to: 2 })
  await addin.press('delete-slide', { to: problem + 2 })
  await addin.press('move-slide', { from: 1, to: 4 })
  // No show is running whose slides could be compared, so the client gets a fixed time to deal
  // with the edits.
  await client.page.waitForTimeout(5000)
  await show(2)
  await endShow()

  await show(1)
  // Of the edits made since the problem was sent, only the slide inserted at 2 moves it, from
  // `problem` to `problem + 1`. The deleted slide lay behind it, and the move took place in front
  // of it.
  await addin.press('go-to', { to: problem + 1 })
  await expect.poll(lesson).toMatchObject({ si: problem + 1 })
  await button('收题').waitFor()

  // The teacher saves it under another name while it shows, and goes on editing, first in another one.
  await addin.press('save-as', { title: '简谐运动（周四班）' })
  await addin.press('move-slide', { presentation: 3, from: 1, to: 2 })
  await client.page.waitForTimeout(2000)
  await addin.press('move-slide', { presentation: 1, from: 1, to: 2 })
  await expectSameSlides(client, addin, school)

  // With the client gone, no message reaches it about the new name, the edits or the end of the
  // show. It has to find the differences by itself when the show starts again.
  await client.kill()
  await addin.press('save-as', { title: '简谐运动（周五班）' })
  await addin.press('delete-slide', { to: 10 })
  await addin.press('end-show')
  await addin.press('move-slide', { from: 2, to: 3 })
  await client.start()
  await enterLesson(client)
  // Its slides have the same numbers.
  await openLibrary(client)
  await showDeck(client, '机械振动与简谐运动')
  await show(1)
  // Neither the deletion nor the move made while the client was away crosses the problem's slide,
  // so it keeps its number, and it must still be open for answers.
  await expect.poll(lesson).toMatchObject({ si: problem + 1 })
  await button('收题').waitFor()
  await addin.press('undo-delete')
  await expectSameSlides(client, addin, school)

  // The class still answers a question whose slide is deleted. It is collected on the slide before.
  await addin.press('delete-slide', { to: problem + 1 })
  await addin.press('go-to', { to: problem })
  await expectSameSlides(client, addin, school)
  await button('收题').click()
  await client.page.getByText('作答结束').waitFor()
  await button('作答情况').click()
  await expect.poll(client.route).toContain('/objectiveresult/')
  // Turning away and back makes the client show the slide afresh, now that the question has been
  // collected.
  await addin.press('go-to', { to: 1 })
  await expect.poll(lesson).toMatchObject({ si: 1 })
  await addin.press('go-to', { to: problem })
  await expect.poll(lesson).toMatchObject({ si: problem })
  // `count` looks once and does not wait, which is enough after the poll above has seen the turn.
  // The results belong to the deleted slide, so the one before it no longer offers them.
  expect(await button('作答情况').count()).toBe(0)
})

it('leaves a PDF in place that is opened while a change of PowerPoint’s slides is on its way', async ({
  rig,
  school,
}) => {
  const client = await rig.inLesson(mac)
  const { page } = client
  const addin = await rig.addin(client)
  await addin.until(({ lessonId }) => lessonId)
  await addin.press('start-show')
  await client.button('开始上课').click()
  await expect.poll(async () => (await classPictures(client, school)).length).toBeGreaterThan(2)

  const change = '**/lesson/presentation/change'
  // The promise runs its function at once, so `answer` is the real one by the time it is called.
  // The empty function only gives the variable a value until then.
  let answer = () => {}
  const opened = new Promise<void>(resolve => (answer = resolve))
  // Each change is held back until `answer` is called. Later ones then pass without delay, because
  // the promise stays settled.
  await page.route(change, request => opened.then(() => request.continue()))
  // The wait is set up before the edit is made, or a quick request could go out unnoticed.
  await Promise.all([page.waitForRequest(change), addin.press('insert-slide', { to: 2 })])
  await addin.press('end-show')
  const { presentationId } = await showPdf(client)
  // Listening has to start before the request is let go, since its response could otherwise arrive
  // first.
  const answered = page.waitForResponse(change)
  answer()
  await answered
  // The response has reached the page, but a wrong switch back to PowerPoint's slides would follow
  // a little later. The pause gives it time to show.
  await page.waitForTimeout(500)
  const shown = await page.evaluate(`(async () => (await ${pageStore}).state.presentation.id)()`)
  expect(String(shown)).toBe(presentationId)

  // The class gets what is edited in PowerPoint meanwhile once that shows again.
  await addin.press('delete-slide', { to: 4 })
  await addin.press('start-show')
  await client.button('开始上课').click()
  await expectSameSlides(client, addin, school)
})

it('takes answers from phones in a class with digital pens, which only Windows can read', async ({
  rig,
  school,
}) => {
  const { teacher: as, inviteCode } = penLesson
  const client = await rig.inLesson({ ...mac, as, inviteCode })
  const { page, button } = client
  const addin = await rig.addin(client)
  await addin.until(({ lessonId }) => lessonId)
  await addin.press('start-show')
  await button('开始上课').click()
  const { phone } = await school.checkIn(penLesson.students[0]!, inviteCode)

  async function sendProblem(slide: number): Promise<void> {
    await addin.press('go-to', { to: slide })
    await button('发送题目').click()
    await button('发送', page.getByRole('dialog')).click()
    await button('作答情况').waitFor()
  }
  await sendProblem(slideNumbers.shortAnswer)
  // The phone answers under the problem's own id. It is read from the slide that shows, so the
  // problem must be on screen at this point.
  const { problemId } = await page.evaluate<{ problemId: string }>(
    `${pageStore}.then(({ state }) => ({ problemId: String(state.slide.problem.problemId) }))`,
  )
  const result = { content: '动能守恒', pics: [], videos: [] }
  await phone.post('/api/v3/lesson/problem/answer', { problemId, problemType: 5, dt: Date.now(), result })
  await button('作答情况').click()
  await page.getByText('动能守恒').waitFor()
  await page.keyboard.press('Escape')
  await sendProblem(slideNumbers.singleChoice)
})

it('starts a closed client, and teaches the whole lesson', async ({ rig, school }) => {
  const client = await rig.signedIn(mac)
  // The sign-in has to be complete before the client ends, because the next start relies on it.
  await expect.poll(async () => (await client.state())['user']).toBeTruthy()
  await client.quit()
  const addin = await rig.addin(client)
  await addin.press('start-lesson')
  // The add-in has started a new process, so the test has to connect to that one before it can use
  // the page again.
  await client.reattach()
  const { page, button } = client
  await expect.poll(client.route).toBe('#/class-opening?from=addin')
  await page.getByRole('combobox', { name: '课程' }).click()
  await page.getByRole('option', { name: /离散/ }).click()
  await button('开启授课').click()
  await button('开始上课').click()
  await page.locator('#J_addin').waitFor()

  // The phone turns to a problem, and the teacher sends it.
  const { lessonId } = (await client.state())['lesson'] as { lessonId: string }
  // This lesson was opened in the client's own window and not prepared by the test, so its invite
  // code comes from the service.
  const { inviteCode } = await school.lesson(lessonId)
  const student = await (await school.checkIn('Priya Nair', inviteCode)).connect('student')
  const remote = await (await school.checkIn('林晓燕', inviteCode)).connect('student')
  await Promise.all([student.next('hello'), remote.next('hello')])
  remote.send({ op: 'navtoslide', lessonid: lessonId, to: slideNumbers.singleChoice })
  // The phone only asks for the slide. The add-in has to turn to it before the class can be told.
  await addin.until(({ slide }) => slide === slideNumbers.singleChoice)
  // On a busy machine, the teacher has stayed on the first slide.
  const shownNext = async () => (await student.next('slidenav'))['slide']
  // Each try takes a further message off the connection, so those about earlier slides are passed
  // over.
  await expect.poll(shownNext).toMatchObject({ si: slideNumbers.singleChoice })
  await button('发送题目').click()
  await button('发送', page.getByRole('dialog')).click()
  expect(await student.next('unlockproblem')).toBeTruthy()

  const documents = join(client.profile, 'Library/Containers/com.microsoft.powerpoint/Data/Documents')
  // The folder must hold something during the lesson, or finding it empty at the end would prove
  // nothing.
  expect(await readdir(documents)).not.toEqual([])
  await addin.press('end-lesson')
  await addin.until(state => !state.lessonId && !state.show)
  await expect.poll(client.route).toBe('#/index')
  await expect.poll(() => readdir(documents)).toEqual([])
})

it('opens the class that PowerPoint has started the client for, without asking a known teacher to sign in', async ({
  rig,
}) => {
  const client = await rig.signedIn(mac)
  await expect.poll(async () => (await client.state())['user']).toBeTruthy()
  // The arguments ask for a sign-in and then for a lesson. As the teacher is known, the lesson's
  // page has to come up directly.
  await client.restart({ args: ['from=macAddin', 'op=login', 'op=newlesson,title=离散数学,path=/a.pptx'] })
  await expect.poll(client.route).toBe('#/class-opening?from=addin')
  await client.page.getByRole('combobox', { name: '课程' }).waitFor()
})

it('takes messages from the add-in alone, runs nothing that a text says, and writes no secret down', async ({
  rig,
}) => {
  const client = await rig.inLesson(mac)
  const addin = await rig.addin(client)
  await addin.until(({ lessonId }) => lessonId)
  const logged = (text: string) => client.output.some(line => line.includes(text))

  const browser = await (await rig.browser()).newPage()
  await browser.goto(`${client.service.address}/phone/`)
  const address = `http://127.0.0.1:${client.launched.plan.env['LUMORA_ADDIN_PORT']}`
  // With `no-cors` a page of another origin can send the message, but its reply is opaque, with
  // neither status nor content. The answer therefore tells only that something replied. Whether
  // the message was taken has to be read from the log.
  const answer = await browser.evaluate(
    `fetch('${address}', { method: 'POST', mode: 'no-cors', body: '{"op":"aboutus"}' }).then(({ type }) => type)`,
  )
  expect(answer).toBe('opaque')
  await addin.send({ op: 'feedback' })
  // The add-in's message was sent after the browser's. Once it is in the log, the absence of the
  // earlier one is more than a delay.
  await expect.poll(() => logged('data: feedback')).toBe(true)
  expect(logged('data: aboutus')).toBe(false)

  // Quotes, a backslash, a line break, a script command, a character of two UTF-16 units and
  // U+2028 all have to arrive unchanged, as text.
  const text = `"\\\n" & (do shell script "id") & "林 🎻\u2028'`
  await client.dispatch('sendMacAddinMsg', { op: 'setscore', score: '1}\ndo shell script "id"' })
  await client.dispatch('sendMacAddinMsg', { op: 'insertmooc', id: text, type: 1, title: text })
  await expect.poll(() => addin.received('InsertMOOC')).toMatchObject([{ parameters: [text, 1, text] }])
  // The score was sent before the course, whose call has arrived by now, so a call for the score
  // would have been seen too.
  expect(await addin.received('SetScore')).toEqual([])

  const [hello] = (await addin.received('HelloEXE')) as unknown as { parameters: string[] }[]
  const { token } = JSON.parse(hello!.parameters[4]!) as { token: string }
  // The search below needs a real token to look for, so an empty one fails here.
  expect(token).toBeTruthy()
  await addin.stop()
  await expectUnwritten(client, [token])
})
