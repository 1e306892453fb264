import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest'
import { Caller } from '../../service/caller'
import { startClient, type ClientUnderTest } from '../support/client'
import { signIn } from '../support/sign-in'

let client: ClientUnderTest
let page: Page
let control: Caller
const errors: Error[] = []

function usePage(): void {
  page = client.page
  page.on('pageerror', error => errors.push(error))
}

beforeAll(async () => {
  client = await startClient()
  control = new Caller(client.service.address)
  usePage()
  await page.getByRole('button', { name: '确定' }).click()
})
afterEach(() => expect(errors.splice(0)).toEqual([]))
afterAll(() => client?.stop())

/** Opens the home page as somebody else. */
async function openHome(person: string): Promise<void> {
  await page.evaluate(`location.hash = '/login'`)
  await page.getByRole('complementary').waitFor()
  await signIn(client, person)
  await page.evaluate(`location.hash = '/index'`)
  await page.getByText(person, { exact: true }).first().waitFor()
}

interface ServiceState {
  lessons: { title: string; classroom: string; endedAt: number | null }[]
}
async function runningLessons(): Promise<string[]> {
  const { lessons } = (await control.get('/_control/state')) as unknown as ServiceState
  return lessons.filter(({ endedAt }) => endedAt === null).map(({ title }) => title)
}

const card = (text: string) => page.getByRole('listitem').filter({ hasText: text })
const button = (name: string) => page.getByRole('button', { name, exact: true })
const dialog = () => page.getByRole('alertdialog')
const route = () => new URL(page.url()).hash

it('ends the lesson of the card and no other', async () => {
  await openHome('陈志远')
  const before = await runningLessons()
  const end = async () => {
    const lesson = card('夜校班').first()
    await lesson.hover()
    await lesson.getByRole('button', { name: '更多' }).click()
    await button('结束授课').click()
    await dialog().getByRole('button', { name: '结束授课' }).click()
  }

  // Without a check-in the token may still name another lesson.
  await control.post('/_control/fail', { path: '/api/v3/lesson/checkin', code: 50005 })
  await end()
  await page.getByText('结课失败，请重试').waitFor()
  expect(await runningLessons()).toEqual(before)

  await end()
  await expect.poll(runningLessons).toEqual(before.filter(title => title !== '第三讲 热力学'))
  await expect.poll(() => card('夜校班').count()).toBe(0)
})

it('a scheduled lesson starts when it is due, with a question before, and not long before', async () => {
  await openHome('林晓燕')
  const start = (classroom: string) =>
    page
      .locator('.appoint-course-list')
      .getByRole('listitem')
      .filter({ hasText: classroom })
      .first()
      .getByRole('button', { name: '开始上课' })
      .click()

  await start('2024级2班')
  expect(await dialog().textContent()).toContain('距上课时间超过30分钟，无法开启授课')
  await dialog().getByRole('button', { name: '知道了' }).click()

  await start('数据科学班')
  expect(await dialog().textContent()).toMatch(
    /本节课由陈志远预约，离预定时间还有(19|20)分钟，是否开启授课？/,
  )
  await dialog().getByRole('button', { name: '取消' }).click()

  await start('2024级1班')
  await expect.poll(runningLessons).toContain('第八讲 不定积分')
  await expect.poll(route).toMatch(/^#\/teacher\?.*wakelesson=true/)
  await page.waitForTimeout(1100) // then the page tells the main process
})

it('cancels one lesson of a series and leaves the others', async () => {
  await openHome('林晓燕')
  await card('每周').getByRole('button', { name: '更多' }).click()
  await button('取消预约').click()
  await dialog().getByText('同时取消该系列周期性课程').click()
  await dialog().getByRole('button', { name: '取消预约课' }).click()
  // The next one is more than a week away.
  await expect.poll(() => card('每周').count()).toBe(0)

  const { body } = (await client.requests('/api/v3/reservation/lesson/cancel')).at(-1)!
  const status = `request.get(API.index.reserve_lesson_status, ${JSON.stringify(body)})`
  expect(await page.evaluate(status)).toMatchObject({ data: { status: 0 } })
})

it('a double click on "Cancel" does not go into the lesson behind the question', async () => {
  await openHome('Emma Clarke')
  await card('Exam preparation').waitFor()
  await page.getByText('Emma Clarke').first().hover()
  await button('Log out').click()
  const { x, y } = (await dialog().getByRole('button', { name: 'Cancel' }).boundingBox())!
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
it('joins by code, and says what is wrong with one', async () => {
  await openHome('林晓燕')
  await button('加入课堂').click()
  const field = page.getByLabel('课堂暗号')
  for (const { code, says } of refusals) {
    await field.fill(code)
    await field.press('Enter')
    await page.getByText(says).waitFor()
  }
  await field.fill('EWS88')
  await button('确定').click()
  await expect.poll(route).not.toBe('#/index')
})

const joined = async () => (await client.requests('/api/v3/lesson/checkin')).map(({ body }) => body)
const byLink = (inviteCode: string) => ({ source: 6, inviteCode, joinIfNotIn: true })

it('joins the lesson of a link, whether the client is open or not, and ignores links that lead nowhere', async () => {
  await openHome('林晓燕')
  const before = await joined()
  await client.startAgain('lumora://join?env=3&code=EW6B3')
  await client.startAgain('lumora://join?env=0&code=EW6B')
  await page.waitForTimeout(300)
  expect(await joined()).toEqual(before)
  expect(route()).toBe('#/index')

  await client.startAgain('lumora://join?env=0&code=EW6B3')
  await expect.poll(route).not.toBe('#/index')
  expect(await joined()).toEqual([...before, byLink('EW6B3')])

  await client.restart({ args: ['lumora://join?env=0&code=WL7A2'] })
  usePage()
  await expect.poll(async () => (await joined()).at(-1)).toEqual(byLink('WL7A2'))
})

it('shows the lists that are there while another one is slow, and keeps one that fails later', async () => {
  await control.post('/_control/fail', { path: '/v/course_meta/on_lesson_courses', delayMs: 5000 })
  await openHome('林晓燕')
  await card('2024级3班').first().waitFor({ timeout: 2000 })

  const lists = ['/api/v3/classroom/on-lesson', '/api/v3/reservation/lesson/list']
  for (const path of lists) await control.post('/_control/fail', { path, status: 502 })
  const before = await card('2024级3班').count()
  await button('刷新').click()
  await page.waitForTimeout(300)
  expect(await card('2024级3班').count()).toBe(before)
})

it('does not take a teacher out of his lesson when it hears too late that it could not ask who he is', async () => {
  await openHome('陈志远')
  await page.evaluate(`location.hash = '/nonsupport'`)
  await button('返回').waitFor()
  let fail = () => {}
  const late = new Promise<void>(resolve => (fail = resolve))
  await page.route('**/user/basic-info', route => late.then(() => route.abort()))
  await page.evaluate(`location.hash = '/index'`)
  await card('物理实验班').first().getByRole('button', { name: '进入课堂' }).click()
  await expect.poll(route).toMatch('#/teacher')
  fail()
  await page.waitForTimeout(500)
  expect(route()).toMatch('#/teacher')
  await page.unroute('**/user/basic-info')
  await page.evaluate(`location.hash = '/login'`)
  await page.getByRole('complementary').waitFor()
  await page.evaluate('request.post(API.logout)')
})

it('leads to the login page when the service has ended the sign-in, whatever it says to the sign-out', async () => {
  await openHome('林晓燕')
  await page.evaluate('session.__APP_START_TIME__ = 0')
  await control.post('/_control/sign-out', { person: '林晓燕' })
  await control.post('/_control/fail', { path: '/api/v3/user/logout', status: 500 })
  // Any call hears of it, also one that the page has just made itself.
  await page.evaluate('request.get(API.user_info)')
  await dialog().getByText('登录失效，请重新登录').waitFor()
  await dialog().getByRole('button', { name: '确认' }).click()
  await expect.poll(route).toMatch('#/login')
})

it('keeps a language that was chosen before the sign-in, and after a sign-out nobody is signed in', async () => {
  const choose = async (language: string) => {
    await page.getByRole('combobox').click()
    await page.getByRole('option', { name: language }).click()
  }
  await openHome('林晓燕')
  const signOut = async (words: [string, string]) => {
    await page.getByText('林晓燕').first().hover()
    await button(words[0]).click()
    await dialog().getByRole('button', { name: words[1] }).click()
    await expect.poll(route).toMatch('#/login')
  }
  await signOut(['退出', '确认'])
  await choose('English')
  await signIn(client)
  await page.evaluate(`location.hash = '/index'`)
  await button('Start Lesson').waitFor()
  await expect
    .poll(async () => (await client.requests('/api/v3/user/update-language')).at(-1)?.body)
    .toEqual({ language: 'en' })

  await signOut(['Log out', 'Confirm'])
  await client.restart()
  usePage()
  await expect.poll(route).toMatch('#/login')
  await choose('简体中文')
})

it('changes the server by way of its login page, signed out of the old one', async () => {
  await openHome('林晓燕')
  await page.getByRole('complementary').getByRole('button', { name: '当前服务器' }).click()
  await button('Dravik·Lumora').click()
  await dialog().getByRole('button', { name: '确认' }).click()
  const lastHost = async (path: string) => (await client.requests(path)).at(-1)?.host
  await expect.poll(() => lastHost('/api/v3/user/login/pre-info')).toMatch(/^dravik/)
  expect(await lastHost('/api/v3/user/logout')).toMatch(/^www/)
  await page.getByRole('button', { name: 'Dravik·Lumora' }).click()
  await button('Lumora').click()
})

it('a link to another server leads there by way of the login page', async () => {
  await openHome('林晓燕')
  await client.startAgain('lumora://join?env=4&code=WL7A2')
  await page.getByRole('complementary').getByText('Pellow·Lumora').waitFor()
  await signIn(client, '林晓燕', 'pellow.lumora.example')
  await page.evaluate(`location.hash = '/index'`)
  await expect
    .poll(async () => (await client.requests('/api/v3/lesson/checkin')).at(-1)?.host)
    .toMatch(/^pellow/)
})
