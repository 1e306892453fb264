import type { Page, WebSocket } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { enterLesson, inviteCode, isRequest, School, type Visitor } from '../support/school'
import { startClient, type ClientUnderTest } from '../support/client'
import { signIn } from '../support/sign-in'

let client: ClientUnderTest
let page: Page
let school: School
let colleague: Visitor
let lessonId: string
let classroomId: number
/** The page's connection to the lesson. */
let line: WebSocket

beforeAll(async () => {
  client = await startClient()
  school = new School(client)
  colleague = await school.checkIn('赵敏', inviteCode)
  ;({ lessonId, classroomId } = colleague)
  await signIn(client, '陈志远')
  await enter()
})
afterAll(() => client?.stop())

async function enter(): Promise<void> {
  page = client.page
  page.on('websocket', opened => (line = opened))
  await enterLesson(page)
}

const button = (name: string) => page.getByRole('button', { name, exact: true })
/** Whose connections the lesson has. */
const connected = async () => (await school.lesson(lessonId)).connected.map(({ name }) => name)

/** How many students are here, for the page and for the service. */
async function here(): Promise<{ page: number; service: number }> {
  const list = await colleague.phone.get<{ totalNum: number }>('/api/v3/lesson/checkin-list?page_size=1')
  const count = await page.locator('.checkin output').innerText()
  return { page: parseInt(count), service: list.data.totalNum }
}

/** The connection breaks. */
async function cut(): Promise<void> {
  const closed = line.waitForEvent('close')
  await school.control('cut', { lessonId })
  await closed
}

/** Lets time pass for the page alone. The network's answers take their own. */
async function pass(milliseconds: number): Promise<void> {
  await page.clock.runFor(milliseconds)
  await new Promise(next => setTimeout(next, 50))
}

async function newStudents(): Promise<string[]> {
  const list = await colleague.phone.get<{ items: { name: string }[] }>(
    '/api/v3/lesson/checkin-list?page_size=200',
  )
  const known = new Set(list.data.items.map(({ name }) => name))
  const people = await school.people()
  return people.filter(({ name, occupation }) => occupation === 2 && !known.has(name)).map(({ name }) => name)
}

it('stands with title, code and QR code', async () => {
  await page.getByText('第七讲 动量守恒').waitFor()
  const picture = page.getByRole('img', { name: '课堂二维码' })
  expect(await picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(100)
})

it('goes on under a page that opens over it', async () => {
  const before = line
  const lesson = page.getByText(inviteCode)
  const isOnTop = () =>
    lesson.click({ trial: true, timeout: 300 }).then(
      () => true,
      () => false,
    )
  await page.evaluate(`location.hash = '/danmus'`)
  await expect.poll(isOnTop).toBe(false)
  await page.goBack()
  await expect.poll(isOnTop).toBe(true)
  expect(line).toBe(before)
  expect(await connected()).toEqual(['陈志远'])
})

it('is not left by a thumb on the mouse’s back button', async () => {
  const devtools = await page.context().newCDPSession(page)
  for (const type of ['mousePressed', 'mouseReleased'] as const) {
    await devtools.send('Input.dispatchMouseEvent', { type, x: 300, y: 200, button: 'back', clickCount: 1 })
  }
  await page.waitForTimeout(300)
  expect(page.url()).toContain('/teacher?')
})

it('connects again after 1, 1, 1, 3, 11 and 1 seconds, and knows who came meanwhile', async () => {
  await page.clock.install()
  await page.clock.pauseAt((await page.evaluate<number>('Date.now()')) + 1000)
  const late = await newStudents()
  for (const seconds of [1, 1, 1, 3, 11, 1]) {
    await expect.poll(connected).toEqual(['陈志远'])
    await cut()
    await school.checkIn(late.pop()!, inviteCode)
    await pass(seconds * 1000 - 1)
    expect(await connected()).toEqual([])
    await pass(1)
    await expect.poll(connected).toEqual(['陈志远'])
    const count = 80 - late.length
    await expect.poll(here).toEqual({ page: count, service: count })
  }
})

it('comes back when the network was gone for two minutes, and knows who came although it is still weak', async () => {
  const [late] = await newStudents()
  await page.context().setOffline(true)
  await cut()
  await school.checkIn(late!, inviteCode)
  for (let seconds = 0; seconds < 120; seconds += 2) await pass(2000)
  expect(await connected()).toEqual([])
  await school.control('fail', { path: '/api/v3/lesson/checkin-list', status: 503 })
  await page.context().setOffline(false)
  await expect.poll(connected).toEqual(['陈志远'])
  await page.clock.resume()
  await page.getByText(late!).waitFor()
})

it('lists everybody once when the whole school comes at the same time', async () => {
  const students = await newStudents()
  const twice = [...students, ...students]
  await Promise.all(twice.map(name => school.checkIn(name, inviteCode)))
  await expect.poll(here).toEqual({ page: 80, service: 80 })
})

it('goes home while the lesson runs on, and is not heard of any more', async () => {
  await button('关闭').click()
  await button('暂不结束').click()
  await expect.poll(connected).toEqual([])
  await page.clock.pauseAt((await page.evaluate<number>('Date.now()')) + 1000)
  const before = (await school.log()).at(-1)!.n
  await pass(70_000)
  const heard = await school.log(before)
  expect(heard.filter(entry => !isRequest(entry) || entry.path.includes('/lesson/'))).toEqual([])
  expect((await school.lesson(lessonId)).endedAt).toBeNull()
  await page.clock.resume()
})

it('is resumed after the client was killed', async () => {
  await enter()
  await expect.poll(connected).toEqual(['陈志远'])
  await client.kill()
  await client.start()
  await enter()
  await expect.poll(connected).toEqual(['陈志远'])
  await expect.poll(here).toEqual({ page: 80, service: 80 })
})

it('runs on when the service refuses to end it, and ends for everybody when it agrees', async () => {
  const end = async () => {
    await button('关闭').click()
    await button('结束授课').click()
  }
  await school.control('fail', { path: '/api/v3/lesson/end', code: 60000 })
  await end()
  await page.getByText('结课失败，请重试').waitFor()
  await expect.poll(connected).toEqual([])
  expect((await school.lesson(lessonId)).endedAt).toBeNull()

  await enter()
  const student = await colleague.connect('student')
  await end()
  await student.next('lessonfinished')
  await expect.poll(connected).toEqual(['赵敏'])
  await expect.poll(() => page.url()).not.toContain('/teacher?')
  expect((await school.lesson(lessonId)).endedAt).not.toBeNull()
})

it('announces a new lesson, and its changing QR code is not asked for any more when he has left', async () => {
  const { data } = await page.evaluate<{ data: { lessonId: string } }>(
    `request.post(API.index.add_lesson, { classroomId: ${classroomId}, title: '第八讲', qrCodeState: 1 })`,
  )
  const asked = async () => {
    const log = await school.log()
    return log.filter(entry => isRequest(entry) && entry.path.endsWith('/fetch-dynamic-invitation')).length
  }
  await page.clock.install()
  await page.evaluate(`location.hash = '/teacher?id=${data.lessonId}&wakelesson=true'`)
  await expect.poll(async () => (await school.lesson(data.lessonId)).announced).toBe(true)
  await page.clock.pauseAt((await page.evaluate<number>('Date.now()')) + 1000)
  await pass(8000)
  await expect.poll(asked).toBe(2)
  await button('关闭').click()
  await button('暂不结束').click()
  await page.getByRole('listitem').first().waitFor()
  await pass(70_000)
  expect(await asked()).toBe(2)
})
