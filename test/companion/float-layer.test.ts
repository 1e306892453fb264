import type { ProcessMessage } from '@/shared/process-messages'
import { useTile } from '../support/actions-bar'
import type { ClientUnderTest } from '../support/client'
import { expect, it } from '../support/fixtures'
import { stateInPage } from '../support/page-store'
import { showPdf } from '../support/slides'

const service = '/api/v3/ai-lesson-companion'

/** Reports to the lesson page as the companion's window does. */
const report = (client: ClientUnderTest, message: ProcessMessage<'main'>) =>
  client.send('send-msg-to-main', message)

async function openCompanion(client: ClientUnderTest) {
  await useTile(client, '课堂互动', 'AIVesko')
  await client.window('lecture-assistant')
  await client.page.getByText('老师，请试麦').waitFor()
  return client.page.locator('.lecture-float-layer .logo')
}

it('is opened, dragged, hidden, called back and closed', async ({ inLesson: client }) => {
  const { page, button } = client
  const logo = await openCompanion(client)
  await expect.poll(() => client.requests(`${service}/update-config`)).toHaveLength(1)

  // The panels open towards the middle of the window.
  const menu = page.locator('.lecture-assistant-menus .panel')
  const { width, height } = await page.evaluate(() => ({ width: innerWidth, height: innerHeight }))
  for (const [x, y] of [
    [0.2, 0.25],
    [0.8, 0.25],
    [0.2, 0.75],
    [0.8, 0.75],
  ] as const) {
    await logo.hover()
    await page.mouse.down()
    await page.mouse.move(x * width, y * height, { steps: 3 })
    await page.mouse.up()
    await menu.waitFor()
    const box = (await menu.boundingBox())!
    expect(box.x).toBeGreaterThanOrEqual(0)
    expect(box.x + box.width).toBeLessThanOrEqual(width)
    expect(box.y).toBeGreaterThanOrEqual(0)
    expect(box.y + box.height).toBeLessThanOrEqual(height)
    expect(box.y > y * height).toBe(y < 0.5)
  }

  await button('隐藏', menu).click()
  await logo.waitFor({ state: 'hidden' })
  await useTile(client, '课堂互动', 'AIVesko')
  await logo.waitFor()

  await report(client, { op: 'SpeechTask', data: { taskId: 'spoken' } })
  await report(client, { op: 'AgentConfig', data: { name: '小维' } })
  await logo.hover()
  await button('关闭', menu).click()
  await page.getByText('确认关闭小维？').waitFor()
  await button('关闭', page.locator('.lecture-float-confirm')).click()
  await logo.waitFor({ state: 'detached' })
  await expect.poll(() => client.requests(`${service}/stop-task`)).toHaveLength(1)
  const [, closed, ...more] = await client.requests(`${service}/update-config`)
  expect(closed?.body).toEqual({ lessonCompanionPermission: 0 })
  expect(more).toEqual([])
})

it('obeys what was said, and shows the answer to a question', async ({ inLesson: client }) => {
  const { page } = client
  await showPdf(client)
  await openCompanion(client)
  const hear = (key: Extract<ProcessMessage, { op: 'ExecSpeechCommand' }>['data']['key']) =>
    report(client, { op: 'ExecSpeechCommand', data: { key } })
  const slide = async () => ((await client.state())['lesson'] as { si: number }).si

  await expect.poll(slide).toBe(1)
  await hear('Next')
  await expect.poll(slide).toBe(2)
  await hear('OpenDanmaku')
  await expect.poll(() => stateInPage(client, 'danmuStatus')).toBe(true)
  expect(await slide()).toBe(2)

  await hear('WakeUp')
  await page.getByText('我在听，请说话').waitFor()
  await hear('Thinking')
  await hear('EndWakeUp')
  await page.getByText('让我想一下').waitFor()
  await report(client, { op: 'SubmitPrompt', data: { prompt: '什么是**简谐**运动' } })
  await hear('EndThinking')
  await report(client, { op: 'SendStreamingText', data: { text: '回复力与位移成**正比**：\\(F=-kx\\)' } })
  const reply = page.locator('.speech-text-msg.reply')
  await reply.locator('strong', { hasText: '正比' }).waitFor()
  await reply.locator('.katex').waitFor()
  await report(client, {
    op: 'TTSPlaySubtitles',
    data: { subtitles: [{ text: '位移', index: 4, begin: 900 }] },
  })
  await report(client, { op: 'TTSPlayTimeupdate', data: { currentTime: 1 } })
  await reply.locator('.highlight', { hasText: '位移' }).waitFor()
  await reply.hover()
  // The teacher's words are no markup.
  await page.getByText('什么是**简谐**运动').waitFor()
  await report(client, { op: 'StreamingEnd', data: {} })

  await hear('OpenRollCall')
  await page.locator('.rollcall').waitFor()
  await hear('CloseRollCall')
  await page.locator('.rollcall').waitFor({ state: 'detached' })
})
