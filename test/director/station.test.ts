/*
 * Follows a scheme from the editor onto the air and off again, with failures placed at each stage
 * of the start. The first test is one long run in which a start is refused for several reasons
 * before it succeeds, and then slides are switched and the lesson is ended from the station. The
 * later tests count the running lessons before and after, because a start that is cut off can
 * already have created a lesson on the service. They hold back a script or a request to make the
 * timing certain.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import type { Locator, Page } from 'playwright-core'
import type { ClientUnderTest } from '../support/client'
import { expect, it } from '../support/fixtures'
import type { DirectorMember } from '../../src/shared/records/director'
import { stateInPage } from '../support/page-store'
import type { School } from '../support/school'
import { askToClose, createScheme, openDirector } from './director'
import { editorReady } from './editor'
import { addGuests, classroomIdOf, pressStart } from './on-air'
import { clickToClose } from '../support/waiting'

const caster = '/api/v3/live/caster'

/** Where the lines of a text on a slide begin, and their widths, in the slide's units. */
const linesOf = (text: Locator) =>
  text.evaluate(element => {
    const slide = element.closest('.layer, .shapes')!.getBoundingClientRect()
    const range = document.createRange()
    // A range over the contents gives a rectangle for each line of the text, where the element
    // itself would give one box around them all.
    range.selectNodeContents(element)
    return [...range.getClientRects()].map(({ left, top, width }) =>
      [left - slide.left, top - slide.top, width].map(length => (length * 1920) / slide.width),
    )
  })

it('goes on air with the last edit, switches the slide, and ends when its window is closed', async ({
  signedIn: client,
  school,
}) => {
  const { button } = client
  const teacher = await school.phoneOf('林晓燕')
  const classroomId = await classroomIdOf(teacher)
  const scheme = await createScheme(teacher, { classroomId, slides: layouts => [layouts[3]!, layouts[1]!] })
  const [{ identityId }] = (await addGuests(teacher, scheme, ['王梓涵'])) as [DirectorMember]
  // Long enough to wrap, which the check on edited.length relies on: with a single line the
  // comparison of line breaks would prove nothing.
  const university = '应用科学与工程技术大学'
  const card = { identity: identityId, language: 'zh', name: '王梓涵', university }
  await teacher.post(`${caster}/business-card`, { liveCasterId: scheme.liveCasterId, list: [card] })
  const colleague = await school.phoneOf('陈志远')
  // Another teacher's lesson in the same class. It is the reason for the confirmation in start(),
  // and a successful start has to end it.
  const old = (await colleague.post<{ lessonId: string }>('/api/v3/lesson/add', { classroomId })).data
  // Left over from an earlier lesson.
  await client.dispatch('director/setScreenActiveIndex', 1)
  await client.dispatch('director/setRecordSourceActive', true)

  const page = await openDirector(client, scheme)
  await editorReady(page)
  const canvas = page.locator('.director-editor-canvas')
  // The confirmation depends on the editor knowing of that lesson, so the test waits for it before
  // the first start.
  await expect.poll(() => stateInPage({ page }, 'director.hasLesson')).toBe(true)
  async function start(): Promise<void> {
    await pressStart(page)
    await button('确定', page.getByRole('alertdialog').filter({ hasText: '该班级正在上课中' })).click()
  }

  // Nobody was asked yet about the lesson that a start would end.
  await school.fail('/api/v3/classroom/on-lesson', { status: 500 })
  await pressStart(page)
  await page.getByText('网络链接不畅，请稍后重试').waitFor()
  // The same message is expected again further down, so it has to go away first or that wait would
  // find the old one.
  await page.getByText('网络链接不畅，请稍后重试').waitFor({ state: 'detached' })

  await school.fail(`${caster}/start`, { status: 401 })
  await start()
  await page.getByText('非教师身份无法开启直播').waitFor()

  // An edit that cannot be saved would be missing on air, so nothing starts.
  await page.route(`**${caster}/update`, route => route.abort())
  await page.locator('.drag-item', { hasText: '王梓涵' }).dragTo(canvas.locator('[data-use="user"]'))
  await canvas.getByText('王梓涵', { exact: true }).waitFor()
  // Measured in the editor while the edit is still unsaved, to be compared with the lesson window
  // once it is on air.
  const edited = await linesOf(canvas.getByText(university))
  expect(edited.length).toBeGreaterThan(1)
  await start()
  await page.getByText('网络链接不畅，请稍后重试').waitFor()
  // The one request is the earlier start that was answered with 401. The failed save has added
  // none.
  expect(await client.requests(`${caster}/start`)).toHaveLength(1)

  await page.unrouteAll()
  await start()
  const lessonWindow = await client.window('#/lesson/')
  await lessonWindow.getByText('王梓涵', { exact: true }).first().waitFor()
  // With 0 digits closeTo allows a difference below 0.5, here half a unit on a slide 1920 units
  // wide, which absorbs rounding between the two sizes.
  const closeTo = edited.map(line => line.map(length => expect.closeTo(length, 0)))
  expect(await linesOf(lessonWindow.getByText(university))).toEqual(closeTo)
  // It was set to true before the window opened, so false shows that the start has reset it.
  expect(await stateInPage({ page }, 'director.recordSourceActive')).toBe(false)
  const lessonId = /\?id=(\w+)/.exec(lessonWindow.url())![1]!
  expect((await school.lesson(old.lessonId)).endedAt).toBeTruthy()
  await expect.poll(async () => (await school.lesson(lessonId)).announced).toBe(true)
  // The start's socket has closed; the station and the lesson window each have one.
  await expect
    .poll(async () => (await school.lesson(lessonId)).connected.map(({ role }) => role))
    .toEqual(['student', 'student'])

  const slides = page.locator('.station-slides li')
  await slides.nth(0).getByText('正在播放').waitFor()
  // The preview marks the slide without putting it on air; the switch is a step of its own.
  await button('预览画面', slides.nth(1)).click()
  await slides.nth(1).getByText('当前预览').waitFor()
  await page.locator('.station-preview').getByText('2. 全屏').waitFor()
  await button('切换画面', page).click()
  await slides.nth(1).getByText('正在播放').waitFor()
  // The second slide has no card, so the name must be gone from the lesson window.
  await expect.poll(() => lessonWindow.getByText('王梓涵', { exact: true }).count()).toBe(0)

  // Whichever window is asked to close, the question appears in the station, and cancelling it
  // must send no end to the service.
  for (const window of [lessonWindow, page]) {
    await askToClose(window)
    await button('取消', page).click()
  }
  expect(await client.requests(`${caster}/end`)).toEqual([])
  await askToClose(page)
  await clickToClose(button('确定', page))
  await expect.poll(() => lessonWindow.isClosed()).toBe(true)
  expect((await school.lesson(lessonId)).endedAt).toBeTruthy()
})

/** Opens a scheme whose class is in no lesson. */
async function openEditor(client: ClientUnderTest, school: School) {
  const teacher = await school.phoneOf('林晓燕')
  const scheme = await createScheme(teacher, { classroomId: await classroomIdOf(teacher, '2024级2班') })
  const page = await openDirector(client, scheme)
  // A function, so that each call asks the service anew. The tests compare it with an earlier
  // count, because other lessons may be running.
  return { page, scheme, running: async () => (await school.runningLessons()).length }
}

it('ends a lesson that could not be announced to its class, and says so', async ({
  signedIn: client,
  school,
}) => {
  const { page, running } = await openEditor(client, school)
  // Closing this socket at once makes the announcement fail, while the request that starts the
  // lesson still works.
  await page.routeWebSocket(/wsapp/, socket => socket.close())
  const before = await running()
  await pressStart(page)
  // First one more lesson and then the old number: without the first wait, the last one could pass
  // before anything had started.
  await expect.poll(running).toBe(before + 1)
  await page.getByText('网络链接不畅').waitFor()
  await expect.poll(running).toBe(before)
  expect(page.url()).toContain('#/edit/')
})

it('ends a lesson whose start the close button cuts off', async ({ signedIn: client, school }) => {
  const { page, running } = await openEditor(client, school)
  const before = await running()
  const hasLeft = page.waitForURL(/#\/$/)
  // The station's script is held back, so the close button is pressed after the lesson has started
  // but before its station can load. The first press leads to the list and the second asks the
  // window to close.
  await page.route(
    /\/director-station[^/]*\.js$/,
    async route => {
      await askToClose(page)
      await hasLeft
      expect(await running()).toBe(before + 1)
      await askToClose(page)
      // Long enough for a window that doesn't wait for the start.
      await sleep(300)
      await route.continue()
    },
    { times: 1 },
  )
  await pressStart(page)
  await expect.poll(() => page.isClosed()).toBe(true)
  expect(await running()).toBe(before)
})

/** Leaves the editor while its start is on the way to the service, which gets it with `release`. */
async function cutOffStart(page: Page): Promise<() => void> {
  let release = () => {}
  const released = new Promise<void>(resolve => (release = resolve))
  await page.route(/caster\/start/, route => released.then(() => route.continue()), { times: 1 })
  // Set up before the press, or a quick request could be missed.
  const isOut = page.waitForRequest(/caster\/start/)
  await pressStart(page)
  await isOut
  await askToClose(page)
  await page.waitForURL(/#\/$/)
  return release
}

it('does not close without a word while a slow start could still take the class into a lesson', async ({
  signedIn: client,
  school,
}) => {
  const { page, running } = await openEditor(client, school)
  const before = await running()
  const release = await cutOffStart(page)
  // The start has no answer yet, so the window can't know whether there is a lesson to end. It has
  // to say so and stay open.
  await askToClose(page)
  await page.getByText('课堂可能尚未结束').waitFor()
  release()
  // Once the late start gets through, its lesson is ended, and the retry can then close the
  // window.
  await expect.poll(() => client.requests(`${caster}/end`)).toHaveLength(1)
  await clickToClose(client.button('重试', page))
  expect(await running()).toBe(before)
})

it('starts a scheme again while the service still works on a start that was cut off', async ({
  signedIn: client,
  school,
}) => {
  const { page, scheme } = await openEditor(client, school)
  const release = await cutOffStart(page)
  // The window waits for the start, and the teacher thinks better of it.
  await askToClose(page)
  // Opens the same scheme again from the list, found by its id, while the first start is still
  // held back.
  await page.locator(`.program-card[data-id="${scheme.liveCasterId}"] .open`).click()
  await pressStart(page)
  // Long enough for a second start that doesn't wait for the first.
  await sleep(1000)
  release()
  await page.locator('.director-station').waitFor()
  // The one end belongs to the start that was cut off. The lesson in the station's address comes
  // from the second start and must still be running.
  await expect.poll(() => client.requests(`${caster}/end`)).toHaveLength(1)
  const lessonId = /lessonId=(\w+)/.exec(page.url())![1]!
  expect((await school.lesson(lessonId)).endedAt).toBeNull()
})
