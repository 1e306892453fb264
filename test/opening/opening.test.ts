import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { Caller } from '../../service/caller'
import { startClient, type ClientUnderTest } from '../support/client'
import { signIn } from '../support/sign-in'

let client: ClientUnderTest
let page: Page
let control: Caller

beforeAll(async () => {
  client = await startClient()
  control = new Caller(client.service.address)
  page = client.page
  await signIn(client)
})
afterAll(() => client?.stop())

const button = (name: string) => page.getByRole('button', { name, exact: true })
const picker = (name: string) => page.getByRole('combobox', { name, exact: true })
const start = () => page.getByRole('dialog').getByRole('button', { name: '开启授课', exact: true })
const title = () => page.getByRole('textbox', { name: '标题' })
const question = () => page.getByRole('alertdialog')
const route = () => new URL(page.url()).hash

async function openFromHome(): Promise<void> {
  await page.evaluate(`location.hash = '/nonsupport'`)
  await button('返回').waitFor()
  await page.evaluate(`location.hash = '/index'`)
  await button('开启授课').click()
  await expect.poll(() => picker('课程').inputValue()).toBe('高等数学')
}
beforeEach(openFromHome)

async function choose(name: string, search: string): Promise<void> {
  await picker(name).click()
  await page.keyboard.type(search)
  await page.keyboard.press('Enter')
}

/** The lesson that the service was asked for last. */
const wanted = async () => (await client.requests('/api/v3/lesson/add')).at(-1)?.body

it('starts a lesson with the keyboard alone, and offers to go back to it', async () => {
  await picker('课程').focus()
  await page.keyboard.press('ArrowDown')
  await page.keyboard.type('数学')
  for (const key of ['ArrowDown', 'Enter']) await page.keyboard.press(key)
  expect(await picker('课程').inputValue()).toBe('数学建模社团')
  await title().fill('第一次活动')
  await page.keyboard.press('Enter')
  await expect.poll(route).toMatch(/^#\/teacher\?id=\d+&wakelesson=true&classroomId=\d+$/)
  // A course of no university has neither chapters nor check-in by code.
  expect(await wanted()).toEqual({
    classroomId: expect.any(Number),
    title: '第一次活动',
    chapterId: null,
    sectionId: null,
  })
  const lesson = route()

  await openFromHome()
  await choose('课程', '建模')
  await start().click()
  await question().getByText('您在[数学建模社团-周末班]中开启的授课还未结束').waitFor()
  await question().getByRole('button', { name: '关闭' }).click()
  await start().click()
  await question().getByRole('button', { name: '恢复', exact: true }).click()
  await expect.poll(route).toBe(`${lesson}&from=addin`)
})

const refusals = [
  { code: 50091, says: '相关教学活动已完成，如需继续使用超大班开展授课' },
  { code: 50016, says: '找不到班级，请重新选择。' },
  { code: 50027, says: '您已不在该班级中，请重新选择。' },
  { code: 50094, says: '开课失败，标题中存在敏感词' },
  { status: 500, says: '开课失败，请重试' },
]
it('says why a lesson is refused, and keeps what was chosen', async () => {
  await choose('班级', '2班')
  await title().fill('第二讲')
  for (const { says, ...fault } of refusals) {
    await control.post('/_control/fail', { path: '/api/v3/lesson/add', ...fault })
    await start().click()
    await page.getByRole('alert').getByText(says).waitFor()
    expect(await button('查看帮助').count()).toBe(fault.code === 50091 ? 1 : 0)
  }
  expect([await picker('班级').inputValue(), await title().inputValue()]).toEqual(['2024级2班', '第二讲'])
})

it('makes a course and a class, and chooses them', async () => {
  await title().fill('导论')
  await button('添加课程').click()
  await page.getByLabel('课程名称').fill('<b>数据</b>与社会')
  await page.getByLabel('班级名称').fill('1班')
  await page.keyboard.press('Enter')
  await expect.poll(() => picker('课程').inputValue()).toBe('<b>数据</b>与社会')
  await button('添加班级').click()
  await page.getByLabel('班级名称').fill('2班')
  await button('确定').click()
  await expect.poll(() => picker('班级').inputValue()).toBe('2班')
  expect(await title().inputValue()).toBe('导论')
})

it('starts a test lesson in a chapter, with check-in by code', async () => {
  await page.getByRole('group', { name: '所属章节' }).click()
  await page.getByRole('menuitem', { name: '不定积分' }).click()
  await page.getByRole('menuitem', { name: '换元积分法' }).click()
  await page.getByText('开启动态二维码签到').click()
  await button('开启测试课').click()
  await page.getByRole('dialog').getByRole('button', { name: '开启测试课' }).last().click()
  await expect.poll(route).toMatch('#/teacher')
  expect(await wanted()).toMatchObject({
    chapterId: expect.any(Number),
    sectionId: expect.any(Number),
    informal: true,
    qrCodeState: 1,
  })

  // The service keeps the choice of the code, and nothing else of a lesson that he doesn't go back to.
  await openFromHome()
  await start().click()
  await question().getByRole('button', { name: '不恢复' }).click()
  await expect.poll(route).toMatch('#/teacher')
  expect(await wanted()).toEqual({
    classroomId: expect.any(Number),
    title: expect.stringMatching(/^\d+月\d+日授课$/),
    chapterId: null,
    sectionId: null,
    qrCodeState: 1,
  })
})

it('is a page of its own for the add-in, whose lesson it starts', async () => {
  await page.evaluate(`location.hash = '/class-opening'`)
  await choose('课程', '线性代数')
  await choose('班级', '数据')
  // Who closes it before the service has answered is not led into the lesson after all.
  await control.post('/_control/fail', { path: '/api/v3/lesson/add', delayMs: 800 })
  await button('开启授课').click()
  await button('关闭').click()
  await expect.poll(route).toBe('#/index')
  await page.waitForTimeout(1000)
  expect(route()).toBe('#/index')

  await page.evaluate(`location.hash = '/class-opening'`)
  await choose('课程', '离散')
  await start().click()
  await expect.poll(route).toMatch(/^#\/teacher\?id=\d+&wakelesson=true&classroomId=\d+&from=addin$/)
})
