/*
 * Tests the transcription and synthesis sockets against the running service. A `Line` opens the
 * address that the client would get and sorts what arrives into events and sound, and the tests
 * poll these arrays. A task or token must first be fetched over HTTP, because the address carries
 * its credential.
 */
import { execFileSync } from 'node:child_process'
import { expect, it } from 'vitest'
import { WebSocket } from 'ws'
import type { SpeechTask } from '@/shared/records/ai'
import { deployment } from '@/shared/deployment'
import { control, inLesson, running, useService } from '../../test-service'

useService()

const path = (name: string) => `/api/v3/ai-lesson-companion/${name}`

interface Event {
  header: { name: string }
  payload: { index: number; result: string; subtitles: { text: string; begin_time: number }[] }
}

/** A connection to a speech service, by the address that the client would use. */
class Line {
  readonly events: Event[] = []
  readonly sound: Buffer[] = []
  readonly socket: WebSocket
  readonly closed: Promise<number>

  constructor(address: string) {
    const { host, pathname, search } = new URL(address)
    this.socket = new WebSocket(`${running.address.replace('http', 'ws')}/_host/${host}${pathname}${search}`)
    this.socket.on('message', (data: Buffer, isBinary) => {
      if (isBinary) this.sound.push(data)
      else this.events.push(JSON.parse(data.toString()) as Event)
    })
    // Resolves with the close code, or with 0 if an error comes first, as it does when the upgrade
    // is refused. Whichever comes first counts.
    this.closed = new Promise(resolve => this.socket.on('close', resolve).on('error', () => resolve(0)))
  }

  send(header: object, payload: object = {}): void {
    this.socket.send(JSON.stringify({ header, payload }))
  }

  async start(header: object, payload?: object): Promise<void> {
    // `open` comes only once, so call this right after the constructor, with no wait between.
    await new Promise(resolve => this.socket.once('open', resolve))
    this.send(header, payload)
    await expect.poll(() => this.events.length).toBeGreaterThan(0)
  }

  results = () => this.events.map(({ header, payload }) => [header.name, payload.index, payload.result])
}

it('transcribes what the console says, also after a reconnect, and keeps the sound', async () => {
  const { caller } = await inLesson('陈志远', 'addin')
  const { data: task } = await caller.post<SpeechTask & Record<string, unknown>>(path('create-task'))
  const header = (name: string) => ({ name, task_id: task.tingwuTaskId })
  // No transcription runs yet, so the sentence waits in the speaker until the first line starts.
  await control('speech/say', { text: '下一页', pace: 1 })

  const first = new Line(task.metingJoinUrl!)
  await first.start(header('StartTranscription'))
  first.socket.send(Buffer.alloc(3200, 1))
  await expect.poll(() => first.results().at(-1)).toEqual(['SentenceEnd', 1, '下一页'])
  // Event 0 is `TranscriptionStarted`. The speaker says two characters at a time, so three
  // characters make two changes.
  expect(first.results().slice(1, 4)).toEqual([
    ['SentenceBegin', 1, undefined],
    ['TranscriptionResultChanged', 1, '下一'],
    ['TranscriptionResultChanged', 1, '下一页'],
  ])
  await control('speech/cut', {})
  await first.closed

  const second = new Line(task.metingJoinUrl!)
  await second.start(header('StartTranscription'))
  // At this pace a step of two characters takes 200 ms, which leaves time to stop in mid-sentence.
  // The index is 2 because the speaker goes on counting after a reconnect.
  await control('speech/say', { text: '打开弹幕', pace: 100 })
  await expect.poll(() => second.results().at(-1)).toEqual(['TranscriptionResultChanged', 2, '打开'])
  second.send(header('StopTranscription'))
  await second.closed
  expect(second.results().slice(-2)).toEqual([
    ['SentenceEnd', 2, '打开'],
    ['TranscriptionCompleted', undefined, undefined],
  ])

  const pcm = await fetch(`${running.address}/_control/speech/received.pcm`)
  expect(Buffer.from(await pcm.arrayBuffer())).toEqual(Buffer.alloc(3200, 1))

  expect(await new Line(`${task.metingJoinUrl}x`).closed).toBe(0)
  await caller.post(path('stop-task'), { taskId: task.taskId })
  expect(await new Line(task.metingJoinUrl!).closed).toBe(0)
})

it('reads a text aloud while it is still coming, with the time of each word', async () => {
  const { caller } = await inLesson('陈志远', 'addin')
  const { data } = await caller.post<{ token: string; appkey: string }>(path('get-flowing-speech-token'))
  const address = `wss://${deployment.speechSynthesisHost}/ws/v1?token=`
  expect(await new Line(`${address}${'0'.repeat(32)}`).closed).toBe(0)

  const line = new Line(address + data.token)
  const header = (name: string) => ({ name, appkey: data.appkey })
  await line.start(header('StartSynthesis'), { sample_rate: 16000 })
  line.send(header('RunSynthesis'), { text: '今天我们学习函数的极限。' })
  // Sound must come before the second text is sent, which shows that the reading does not wait for
  // the whole text.
  await expect.poll(() => line.sound.length).toBeGreaterThan(0)
  line.send(header('RunSynthesis'), { text: '下面看一个例子。' })
  line.send(header('StopSynthesis'))
  await line.closed

  expect(line.events.at(-1)!.header.name).toBe('SynthesisCompleted')
  const words = line.events.flatMap(({ payload }) => payload.subtitles ?? [])
  expect(words.map(({ text }) => text).join('')).toBe('今天我们学习函数的极限下面看一个例子')
  const pcm = execFileSync('ffmpeg', '-v error -f mp3 -i pipe:0 -f s16le pipe:1'.split(' '), {
    input: Buffer.concat(line.sound),
  })
  // Two bytes make one sample. A peak above 3000 rules out an MP3 that is valid but silent.
  const loudest = new Int16Array(pcm.buffer, pcm.byteOffset, pcm.length / 2).reduce((a, b) => Math.max(a, b))
  expect(loudest).toBeGreaterThan(3000)
  // 16,000 samples of two bytes a second are 32 bytes a millisecond, so this compares the sound's
  // length with the start of the last word.
  expect(pcm.length / 32).toBeGreaterThan(words.at(-1)!.begin_time)
})
