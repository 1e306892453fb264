/*
 * Runs live broadcasts from a lesson and checks three views of them: the strip on the page, the
 * service's list of pushes and lives, and the devices still being captured. Voice lives send the
 * microphone's test tone, so receiving that tone proves that sound really arrives. An outside
 * tool's live pushes nothing from here; it only ties an address to the lesson. The service is told
 * to refuse some stop requests, which separates what the page does by itself from what it does on
 * a good answer.
 */
import { useTile } from '../support/actions-bar'
import { expect, it } from '../support/fixtures'
import type { ClientUnderTest } from '../support/client'
import { enterLesson, seededLesson } from '../support/lesson'
import { liveState, receivedTone } from '../support/live'
import { cameraArgs, tones, watchCaptures } from '../support/media'

async function choose(client: ClientUnderTest, option: string): Promise<void> {
  await useTile(client, '课堂互动', '开启直播')
  await client.button(option).click()
}

async function startVoiceLive(client: ClientUnderTest): Promise<void> {
  await choose(client, '语音直播')
  const { page } = client
  // The dialog is named because its start button has the same label as the tile that opened it.
  await page.getByRole('dialog', { name: '音频设置' }).getByRole('button', { name: '开启直播' }).click()
  await page.locator('.live-stats').getByText('语音直播中').waitFor()
}

async function endLive(client: ClientUnderTest): Promise<void> {
  await client.button('结束直播').click()
  await client.button('确认').click()
}

it('broadcasts the voice alone, survives a refused stop, and stops on leaving whatever the answer', async ({
  rig,
  school,
}) => {
  const client = await rig.inLesson({ args: await cameraArgs('red') })
  const { page } = client
  // The result is a function that is polled below; an empty list means no device is held any more.
  // It is replaced after the reload.
  let captures = await watchCaptures(page)
  const pushes = async () => (await liveState(rig.service)).pushes
  const strip = page.locator('.live-stats')

  await startVoiceLive(client)
  await expect.poll(() => receivedTone(rig.service)).toBe(tones.red)
  expect(await liveState(rig.service)).toMatchObject({ pushes: [{ hasVideo: false }], lives: [{ type: 1 }] })
  await client.button('麦克风').click()
  // Muting silences the sound while the live goes on; the second click turns the microphone back
  // on, so the tone can be expected again after the refused stop.
  await expect.poll(() => receivedTone(rig.service)).toBe(0)
  await client.button('麦克风').click()

  // Must be set before the teacher ends the live. The tone heard after the message shows that a
  // refused stop leaves the broadcast running.
  await school.fail('/api/v3/lesson/live/new/stop-live', { code: 1 })
  await endLive(client)
  await page.getByText('made to fail').waitFor()
  await expect.poll(() => receivedTone(rig.service)).toBe(tones.red)

  await endLive(client)
  await strip.waitFor({ state: 'detached' })
  await expect.poll(() => liveState(rig.service)).toMatchObject({ pushes: [], lives: [{ ended: true }] })
  await expect.poll(captures).toEqual([])

  // A page that is lost can't end its live, so the class would wait for it.
  await startVoiceLive(client)
  // Refuses a stop that the page might still send while it goes away, so the live is left open at
  // the service.
  await school.fail('/api/v3/lesson/live/new/stop-live', { code: 1 })
  await page.reload()
  // Until it shows the lesson again, the page ignores a new address.
  await page.locator('.teacher-index').waitFor()
  // Called twice, because the notice must appear both after the reload and on entering the lesson
  // again.
  const confirmEnd = async () => {
    await page.getByText('直播已经中断，请重新开启').waitFor()
    await client.button('确定').click()
  }
  await confirmEnd()
  // It is no outside tool's live, which would stand in the way of a new one.
  await choose(client, '语音直播')
  await page.getByRole('dialog', { name: '音频设置' }).waitFor()
  await enterLesson(client)
  await confirmEnd()
  captures = await watchCaptures(page)
  // Two entries, one for each voice live started so far, and both must have ended.
  await expect
    .poll(() => liveState(rig.service))
    .toMatchObject({ pushes: [], lives: [{ ended: true }, { ended: true }] })

  await startVoiceLive(client)
  await school.fail('/api/v3/lesson/live/new/stop-live', { code: 1 })
  await school.push(client.lessonId, { op: 'lessonfinished', lessonid: client.lessonId })
  // The stop is refused here as well, so only the push and the captures are expected to end, not
  // the service's record of the live.
  await expect.poll(pushes).toEqual([])
  await expect.poll(captures).toEqual([])
})

it('ends the live when the window closes and the client stays for the add-in', async ({ rig }) => {
  const client = await rig.inLesson({ args: await cameraArgs('red') })
  const captures = await watchCaptures(client.page)
  const addin = await rig.addin(client)
  // The window may close only after the add-in has joined the lesson, since it is the add-in that
  // keeps the client running.
  await addin.until(({ lessonId }) => lessonId)
  await startVoiceLive(client)

  await client.send('win-close', {})
  await expect.poll(() => liveState(rig.service)).toMatchObject({ pushes: [], lives: [{ ended: true }] })
  await expect.poll(captures).toEqual([])
})

it("ties an outside tool's address to the lesson, after two that the service refuses", async ({
  school,
  rig,
}) => {
  const client = await rig.inLesson({ env: { LUMORA_EXTERNAL_LIVE: '1' } })
  const { page } = client
  const pushUrl = String((await school.control('live/outside-address'))['pushUrl'])
  await choose(client, '外部推流直播')
  const dialog = page.getByRole('dialog', { name: '外部直播' })
  async function submit(tab: string, text: string): Promise<void> {
    await dialog.getByRole('tab', { name: tab }).click()
    await dialog.getByRole('textbox').fill(text)
    await client.button('传输直播画面').click()
  }

  // The same unknown address gets a different message depending on the tab, and each message has
  // to be confirmed before the next try.
  for (const [tab, message] of [
    ['Varizada', '请输入正确的房间号！'],
    ['百度', '推流地址无效，请检查后重试'],
  ] as const) {
    await submit(tab, 'rtmp://push.example/live/unknown?x=1')
    await page.getByText(message).waitFor()
    await client.button('确定').click()
  }

  await submit('Varizada', pushUrl)
  const strip = page.getByText('视频直播中')
  await strip.waitFor()
  expect(await liveState(rig.service)).toMatchObject({ lives: [{ type: 2, ended: false }] })

  // The tool goes on while the teacher is away.
  await enterLesson(client)
  await endLive(client)
  await strip.waitFor({ state: 'detached' })
  expect(await liveState(rig.service)).toMatchObject({ lives: [{ ended: true }] })

  // A colleague may end it meanwhile.
  await choose(client, '外部推流直播')
  await submit('Varizada', pushUrl)
  await strip.waitFor()
  await client.open('/index')
  const { phone } = await school.checkIn(seededLesson.colleague, client.inviteCode)
  // The last entry is the live just started; the earlier one has already ended.
  const { liveId } = (await liveState(rig.service)).lives.at(-1)!
  await phone.post('/api/v3/lesson/live/stop-live', { liveId })
  await enterLesson(client)
  // The voice dialog opens only if the page has noticed that the outside live is over and no
  // longer stands in the way.
  await choose(client, '语音直播')
  await page.getByRole('dialog', { name: '音频设置' }).waitFor()
})
