import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { LessonLine } from '../../service/caller'
import { enterLesson, inviteCode, School, type Visitor } from '../support/school'
import { startClient, type ClientUnderTest } from '../support/client'
import { signIn } from '../support/sign-in'

let client: ClientUnderTest
let page: Page
let school: School
let lessonId: string
let colleague: Visitor

beforeAll(async () => {
  client = await startClient()
  page = client.page
  school = new School(client)
  colleague = await school.checkIn('赵敏', inviteCode)
  ;({ lessonId } = colleague)
  await signIn(client, '陈志远')
})
afterAll(() => client?.stop())

const button = (name: string) => page.getByRole('button', { name, exact: true })
const open = (route: string) => page.evaluate(`location.hash = ${JSON.stringify(route)}`)

async function enter(): Promise<void> {
  await enterLesson(page)
  await expect.poll(presenters).toEqual(['陈志远'])
}

async function presenters(): Promise<string[]> {
  const { connected } = await school.lesson(lessonId)
  return connected.filter(({ role }) => role === 'addin').map(({ name }) => name)
}

/** 赵敏 watches the lesson and asks for it. */
async function ask(): Promise<LessonLine> {
  const watching = await colleague.connect('student')
  await watching.next('hello')
  watching.send({ op: 'deprive', lessonid: lessonId, role: 'addin', name: '赵敏' })
  await page.getByText('赵敏老师想要夺取课堂控制权').waitFor()
  return watching
}

it('stays with the teacher who refuses to hand the lesson over', async () => {
  await enter()
  const watching = await ask()
  await button('不同意').click()
  expect(await watching.next('depriveaction')).toMatchObject({ action: 'reject' })
  expect(await presenters()).toEqual(['陈志远'])
  watching.socket.close()
})

it('goes to the colleague when he agrees, and not one more word comes from here', async () => {
  const watching = await ask()
  await button('同意').click()
  expect(await watching.next('depriveaction')).toMatchObject({ action: 'agree' })
  await expect.poll(presenters).toEqual([])
  await expect.poll(() => page.url()).not.toContain('/teacher?')
  watching.socket.close()
})

const colleagues = [
  { who: 'presents it already', before: async () => {}, after: () => open(`/teacher?id=${lessonId}`) },
  {
    who: 'took it over while the connection was lost',
    before: async () => {
      await enter()
      await school.control('cut', { lessonId })
    },
    after: async () => {},
  },
]
it.each(colleagues)('is left to the colleague who $who', async ({ before, after }) => {
  await before()
  const presenting = await colleague.connect('addin')
  await presenting.next('hello')
  await after()
  await expect.poll(() => page.url(), { timeout: 5000 }).toContain('/nonsupport')
  expect(await presenters()).toEqual(['赵敏'])
  expect(presenting.messages.map(({ op }) => op)).not.toContain('deprive')
  presenting.socket.close()
  await expect.poll(presenters).toEqual([])
})

it('goes to the same teacher on another computer', async () => {
  await enter()
  const elsewhere = await school.checkIn('陈志远', inviteCode)
  const other = await elsewhere.connect('addin')
  expect(await other.next('depriveaction')).toMatchObject({ action: 'self' })
  await expect.poll(() => page.url()).not.toContain('/teacher?')
  expect(await presenters()).toEqual(['陈志远'])
  other.socket.close()
  await expect.poll(presenters).toEqual([])
})

it('is over when the service says so of this lesson, not of another one', async () => {
  await enter()
  const say = (op: string, lessonid: string) =>
    school.control('push', { lessonId, message: { op, lessonid } })
  await say('lessonfinished', '1')
  await say('unheard-of', lessonId)
  const watching = await ask()
  await button('不同意').click()
  watching.socket.close()
  await say('forcequit', lessonId)
  await page.getByText('下课啦！').waitFor()
  await expect.poll(() => page.url(), { timeout: 5000 }).toContain('#/index')
  expect(await presenters()).toEqual([])
})

it('tells the teacher why he can see it but not speak in it', async () => {
  await enter()
  await open('/nonsupport')
  await school.control('fail', { path: '/api/v3/lesson/checkin', code: 50004, times: 2 })
  await open(`/teacher?id=${lessonId}`)
  await page.getByRole('alertdialog').getByText('made to fail').waitFor()
  await button('重试').click()
  await expect.poll(presenters).toEqual(['陈志远'])
})

it('is never shown in place of another one that the service refuses', async () => {
  const other = (await school.lessons()).find(lesson => lesson.inviteCode === 'WL3C4')!
  await enter()
  await open('/nonsupport')
  await school.control('fail', { path: '/api/v3/lesson/checkin', code: 50004 })
  await open(`/teacher?id=${other.id}`)
  await page.getByRole('alertdialog').getByText('made to fail').waitFor()
  expect(await page.getByText(inviteCode).count()).toBe(0)
  await button('重试').click()
  await page.getByText('WL3C4').waitFor()
})

const ends = [
  { when: 'has just been started', started: 0, asks: false },
  { when: 'has run for a while', started: 31_000, asks: true },
]
it.each(ends)('leads to the login page when the client $when and nobody is signed in', async row => {
  await open('/nonsupport')
  await signIn(client, '陈志远')
  await enter()
  await page.evaluate(`session.__APP_START_TIME__ = Date.now() - ${row.started}`)
  await school.control('sign-out', { person: '陈志远' })
  await page.evaluate('request.get(API.teacher.get_lesson)')
  if (row.asks) {
    await page.getByText('登录失效，请重新登录').waitFor()
    await button('确认').click()
  }
  await expect.poll(() => page.url()).toContain('#/login')
  expect(await presenters()).toEqual([])
})

it('is over for a teacher who had no connection when it ended', async () => {
  await open('/nonsupport')
  await signIn(client, '陈志远')
  await enter()
  await school.control('cut', { lessonId })
  await colleague.phone.post('/api/v3/lesson/end')
  await page.getByText('下课啦！').waitFor()
  await expect.poll(() => page.url(), { timeout: 5000 }).toContain('#/index')
})
