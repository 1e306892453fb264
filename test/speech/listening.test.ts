/*
 * Follows speech from the microphone to its effect: the sound reaches the service, recognised
 * sentences turn pages or open the danmu, and a question gets an answer that is read aloud. The
 * microphone plays only a steady tone, while the sentences are put in by `say`, so what the client
 * sends and how it obeys are checked apart. The slide goes from 1 to 2 and back to 1, and later
 * checks build on that.
 */
import { useTile } from '../support/actions-bar'
import { expect, it } from '../support/fixtures'
import { cameraArgs, tones } from '../support/media'
import { stateInPage } from '../support/page-store'
import { showPdf } from '../support/slides'
import { waitFor } from '../support/waiting'

interface SpeechState {
  tasks: { sockets: number; bytes: number; sentences: Record<string, string> }[]
  readAloud: string[][]
}

/** The pitch of the loudest tenth of a second. */
function pitchOf(pcm: Int16Array): number {
  const length = 1600
  const parts = Array.from({ length: Math.floor(pcm.length / length) }, (_, n) =>
    pcm.subarray(n * length, (n + 1) * length),
  )
  const loudness = (part: Int16Array) => part.reduce((sum, sample) => sum + Math.abs(sample), 0)
  // Without an initial value `reduce` throws on an empty list, so the sound must fill at least one
  // part of 1600 samples. The 64,000 bytes awaited below are 32,000 samples, or 20 parts.
  const loudest = parts.reduce((one, other) => (loudness(other) > loudness(one) ? other : one))
  // A tone rises through zero once in each period, so 44 such places in a tenth of a second mean
  // 440 Hz. The result moves in steps of 10, which the comparison with the tone has to allow for.
  return 10 * loudest.filter((sample, n) => sample >= 0 && loudest[n - 1]! < 0).length
}

it('hears the lesson, obeys, survives a lost connection and answers aloud', async ({ rig, school }) => {
  const client = await rig.inLesson({ args: await cameraArgs('blue') })
  const { lessonId, page, service } = client
  await showPdf(client)
  await useTile(client, '课堂互动', 'AIVesko')
  const companion = await client.window('/lecture-assistant/')

  const speech = async () => (await school.console.get('/_control/speech')) as unknown as SpeechState
  const task = async () => (await speech()).tasks.at(-1)
  const say = (text: string) => school.control('speech/say', { lessonId, text })
  const slide = async () => ((await client.state())['lesson'] as { si: number }).si

  // What the service receives is the microphone's sound, at 16,000 samples a second.
  await waitFor(async () => ((await task())?.bytes ?? 0) > 64_000, 'two seconds of sound')
  const received = await fetch(`${service.address}/_control/speech/received.pcm?lessonId=${lessonId}`)
  expect(Math.abs(pitchOf(new Int16Array(await received.arrayBuffer())) - tones.blue)).toBeLessThan(20)

  await say('好的，请下一页吧')
  await expect.poll(async () => Object.values((await task())!.sentences)).toHaveLength(1)
  await expect.poll(slide).toBe(2)

  await say('你好Vesko')
  await page.getByText('我在听，请说话').waitFor()
  await say('打开弹幕')
  await expect.poll(() => stateInPage(client, 'danmuStatus')).toBe(true)

  // The service is away for a while.
  await school.fail('/api/ws/v1', { host: 'transcription.lumora.example', times: 1, drop: true })
  // The failure is arranged before the cut, so that the next attempt to connect is dropped as
  // well.
  await school.control('speech/cut')
  await say('上一页')
  await expect.poll(slide).toBe(1)

  await school.control('ai/reply', {
    text: '回复力与**位移**成正比，公式是$F=-kx+\\frac{a}{b}$。方向总是指向平衡位置。',
    length: 3,
    delay: 1000, // so that the reading begins well before the last sentence has come
  })
  const player = companion.locator('audio')
  const reading = companion.evaluate(
    () =>
      new Promise<boolean>(resolve => {
        // The listener is added before the question is asked, or the beginning of the reading
        // could be missed.
        const audio = document.querySelector('audio')!
        audio.addEventListener('timeupdate', () => audio.currentTime > 0 && resolve(true))
      }),
  )
  await say('你好Vesko')
  await page.getByText('我在听，请说话').waitFor()
  await say('什么是简谐运动的回复力')
  await reading
  const reply = page.locator('.speech-text-msg.reply')
  // The reading has begun while the last sentence, the one with 平衡位置, is still to come.
  expect(await reply.textContent()).not.toContain('平衡位置')
  await reply.locator('.highlight').first().waitFor()
  // The request is complete, so this is for the class.
  await say('大家看下一页的图')
  await expect.poll(() => player.evaluate((audio: HTMLAudioElement) => audio.ended)).toBe(true)
  await expect.poll(async () => Object.values((await task())!.sentences).at(-1)).toBe('大家看下一页的图')
  // Only now that the sentence has been received does an unchanged page prove that the 下一页 in it
  // was not obeyed.
  expect(await slide()).toBe(1)
  const [text] = (await speech()).readAloud.map(pieces => pieces.join(''))
  expect(text).toBe('回复力与位移成正比，公式是此式。方向总是指向平衡位置。')

  // Matches a parameter only if its value does not begin with an asterisk, so a masked `token=***`
  // may appear in the output.
  const secrets = /[?&](mc|token)=(?!\*)/
  expect(client.output.filter(line => secrets.test(line))).toEqual([])
})
