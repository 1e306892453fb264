import { createHash } from 'node:crypto'
import type { CoursewareSlides } from '@/shared/records/questions'
import type { Page } from 'playwright-core'
import type { AddinUnderTest } from '../support/addin'
import type { ClientUnderTest } from '../support/client'
import { crash } from '../support/crash'
import { expect, it as base } from '../support/fixtures'
import { clickToClose } from '../support/waiting'

const path = '/v/course_meta/problem_generate'

interface Questions {
  addin: AddinUnderTest
  client: ClientUnderTest
  /** Presses the add-in's button and returns the window's page. */
  open(): Promise<Page>
  /** Closes the window and leaves its task alone. */
  close(): Promise<void>
  /** The texts that the service has got. */
  texts(): Promise<string[]>
}

async function acceptAgreement(client: ClientUnderTest): Promise<void> {
  const { id } = (await client.state())['user'] as { id: number }
  await client.page.evaluate(user => localStorage.setItem('AI_PROTOCOL', `[${user}]`), id)
}

/** A teacher with the presentation open. */
const it = base.extend<{ questions: Questions }>({
  questions: async ({ signedIn: client, rig }, use) => {
    const addin = await rig.addin(client)
    await addin.until(state => state.userName)
    await use({
      addin,
      client,
      async open() {
        await addin.press('questions')
        await addin.until(state => state.questionWindow)
        return client.window('ai-pro')
      },
      async close() {
        const { questionWindow: hwnd } = await addin.state()
        const page = await client.window('ai-pro')
        await addin.send({ op: 'closeonekeywnd', hwnd })
        await addin.until(state => !state.questionWindow)
        await expect.poll(() => page.isClosed()).toBe(true)
      },
      async texts() {
        const requests = await client.requests(path)
        return requests.flatMap(({ body }) => (body as { text?: string } | undefined)?.text ?? [])
      },
    })
  },
})

const startOfText = `# 简谐运动

 ## P1 简谐运动
- Simple harmonic motion · 大学物理 第七讲
 ^开场先请大家推一下讲台上的摆，数一数它一分钟摆动多少次。

 ## P2 物体为什么会振动
- Why things oscillate
- 物体偏离平衡位置
- 弹簧产生回复力 F = −kx
- 惯性使它越过平衡位置

 ## P3 位移随时间的变化
- Displacement over time
-  **x = A cos(ωt + φ)\u3000\u3000T = 2π √(m / k)** 
`

it('makes questions from the slides and inserts them', async ({ questions, school }) => {
  const { addin, client, open, close, texts } = questions
  await school.control('questions', { hold: true, pace: 20 })
  const first = await open()
  await first.getByRole('checkbox').click()
  await client.button('立即使用', first).click()
  await first.getByText('排队中').waitFor()
  expect(await texts()).toEqual([expect.stringContaining(startOfText)])

  // A task that is still in the queue is followed when the window opens again.
  await close()
  const page = await open()
  await page.getByText('排队中').waitFor()
  await school.control('questions', { hold: false })
  const cards = page.locator('article')
  const places = () => page.locator('article footer span:first-child').allInnerTexts()
  await expect.poll(places).toEqual([2, 6, 8, 10, 12].map(n => `推荐位置：第${n}页后`))

  const title = await cards.nth(1).locator('.markup').first().innerText()
  // The alternatives arrive after the first questions; until then a click shows the same one again.
  await expect
    .poll(async () => {
      await cards.nth(1).locator('.change').click()
      return cards.nth(1).locator('.markup').first().innerText()
    })
    .not.toContain(title)
  // Each press counts once, also on several cards in a row.
  await cards.first().getByText('插入', { exact: true }).dblclick()
  await cards.nth(1).getByText('插入', { exact: true }).click()
  await expect.poll(places).toEqual([2, 7, 10, 12, 14].map(n => `推荐位置：第${n}页后`))
  await addin.until(({ steps }) => steps.length === 14)
  expect(await addin.picture(3)).toContain('物体为什么会振动”的内容？')

  await client.button('一键插入', page).click()
  await addin.until(({ steps }) => steps.length === 19)
  await expect.poll(() => client.requests(`${path}_usage`)).toHaveLength(7)

  await close()
  const again = await open()
  await again.locator('article').first().waitFor()
  expect(await addin.received('onekeyrunparse')).toHaveLength(1)
  expect(await texts()).toHaveLength(1)

  await crash(again)
  await addin.until(state => !state.questionWindow)
  await (await open()).locator('article').first().waitFor()
})

it('refuses a short presentation, and says so when another task is running', async ({
  questions,
  school,
}) => {
  const { addin, client, open, texts } = questions
  await school.control('questions', { hold: true })
  // The teacher goes on to another presentation while the window still loads, before accepting the agreement.
  const first = 'C:\\课件\\第一讲.pptx'
  await addin.send({ op: 'onekeysetquestions', action: 'show', path: first })
  const page = await open()
  await page.getByRole('checkbox').click()
  await client.button('立即使用', page).click()
  await page.getByText('排队中').waitFor()
  const [asked] = await client.requests(path)
  expect(asked!.query['id']).not.toBe(createHash('md5').update(first).digest('hex'))

  const send = (length: number) => {
    const Texts = [{ Text: '字'.repeat(length - '# 短\n\n ## P1\n- '.length) }]
    const shape = { ID: 2, Top: 200, Left: 0, Width: 100, Height: 20, FontSize: 12 }
    const Slides = [{ Shapes: [{ ...shape, Paragraphs: [{ Lines: [{ Texts }] }] }] }]
    const deck: CoursewareSlides = { Title: '短', Width: 960, Height: 540, Slides }
    return addin.send({ op: 'onekeysetquestions', action: 'update', cards: JSON.stringify(deck) })
  }
  await send(299)
  await page.getByText('当前课件文字内容过少').waitFor()
  expect(await texts()).toHaveLength(1)

  // The add-in opens another presentation while the first one's task waits.
  await addin.send({ op: 'onekeysetquestions', action: 'show', path: 'C:\\课件\\100% 新.pptx' })
  await page.getByText('您当前有课件正在出题').waitFor()
  await send(300)
  await expect.poll(texts).toHaveLength(2)

  // The window comes back if the teacher presses the button again while it closes.
  const { questionWindow } = await addin.state()
  await page.evaluate(() => {
    const { send } = XMLHttpRequest.prototype
    XMLHttpRequest.prototype.send = function (...args) {
      setTimeout(() => send.apply(this, args), 300) // as on a busy computer
    }
  })
  await addin.press('close-questions')
  await send(300) // PowerPoint was still reading the slides
  await addin.press('questions')
  await addin.until(state => state.questionWindow && state.questionWindow !== questionWindow)
  await send(300) // the new window still loads
  await expect.poll(() => client.requests('/v/course_meta/cancel_problem_generate')).toHaveLength(1)
  const again = await client.window('ai-pro')
  await again.getByText('排队中').waitFor()
  expect(await texts()).toHaveLength(2)

  // The last press counts. In one chunk, as a busy machine would close the window between them.
  const close = { op: 'closeonekeywnd', hwnd: (await addin.state()).questionWindow, stoptasks: true }
  await addin.send(close, { op: 'onekeysetquestions', action: 'show' }, close)
  await addin.until(state => !state.questionWindow)
  await expect.poll(() => again.isClosed()).toBe(true)
  await client.page.waitForTimeout(500)
  expect((await addin.state()).questionWindow).toBeFalsy()
})

it('reads PowerPoint on macOS slide by slide, and shows how far its insertion has got', async ({
  rig,
  school,
}) => {
  const client = await rig.signedIn({ env: { LUMORA_PLATFORM: 'darwin' } })
  const addin = await rig.addin(client)
  await addin.until(({ linked, userName }) => linked && userName)
  await acceptAgreement(client)
  await school.control('questions', { pace: 10 })
  await addin.press('questions')
  const page = await client.window('ai-problems-macos')
  // The teacher is impatient, and the slides are read anew.
  await page.getByText(/已完成\d+页/).waitFor()
  await addin.press('questions')
  await page.locator('article').first().waitFor()
  expect((await client.requests(path)).filter(({ method }) => method === 'POST')).toHaveLength(1)

  await client.button('一键插入', page).click()
  const tip = await client.window('mac-problem-tip')
  await tip.getByText('习题插入已完成').waitFor()
  await addin.send({ op: 'insertquesresult', code: 1, done: 0, total: 2, failedmsg: '演示文稿是只读的' })
  await tip.getByText('演示文稿是只读的').waitFor()
  await clickToClose(client.button('我知道了', tip))
})
