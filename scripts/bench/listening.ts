/** The lecture companion in a long lesson. Its time is a test clock's, and its sound comes as fast as it takes it. */
import type { CDPSession, Page } from 'playwright-core'
import { useTile } from '../../test/support/actions-bar'
import { Rig } from '../../test/support/rig'
import { waitFor } from '../../test/support/waiting'
import type { RunningService } from '../launch'
import type { Bench, Figure } from './measure'

/** A sentence is spoken in each step, and some of them are commands. */
const stepSeconds = 10
const chunksPerSecond = 48000 / 4096
const sentences = ['这里我们来看函数在这一点附近的变化趋势', '好，我们看下一页', '请同学们把这个公式记下来']

export async function measure({ service }: Bench): Promise<Figure[]> {
  const rig = new Rig(service)
  try {
    const args = ['--use-fake-device-for-media-stream']
    const client = await rig.inLesson({ args })
    await useTile(client, '课堂互动', 'AIVesko')
    const companion = await client.window('/lecture-assistant/')
    const listen = await prepare(rig, companion, client.lessonId)
    const devtools = await companion.context().newCDPSession(companion)
    await listen(10)
    const early = await heapOf(devtools)
    await listen(80)
    const late = await heapOf(devtools)
    return [
      {
        what: 'Memory of a companion that has listened for 90 minutes (a test clock), against 10 minutes',
        measured: `${(late / early).toFixed(2)} times (${late.toFixed(1)} to ${early.toFixed(1)} MB)`,
        wanted: 'no more (at most 1.05 times)',
      },
    ]
  } finally {
    await rig.stop()
  }
}

/** The returned function lets the companion listen for so many minutes. */
export async function prepare(rig: Rig, companion: Page, lessonId: string) {
  await companion.clock.install()
  await companion.reload()
  await waitFor(async () => {
    const { tasks } = await speechState(rig.service)
    return tasks.some(({ sockets, bytes }) => sockets > 0 && bytes > 0)
  }, 'the companion to listen')
  // It opens the microphone again when the devices change, and then it gets one that can be hurried.
  const microphone = await companion.evaluateHandle(async () => {
    const node = await new Promise<AudioWorkletNode>(resolve => {
      window.AudioWorkletNode = class extends AudioWorkletNode {
        constructor(...args: ConstructorParameters<typeof AudioWorkletNode>) {
          super(...args)
          resolve(this)
        }
      }
      navigator.mediaDevices.dispatchEvent(new Event('devicechange'))
    })
    return { node }
  })

  return async function listen(minutes: number): Promise<void> {
    for (let step = 0; step < (minutes * 60) / stepSeconds; step++) {
      await rig.school.control('speech/say', { lessonId, text: sentences[step % sentences.length], pace: 1 })
      await microphone.evaluate(({ node }, count) => {
        for (let n = 0; n < count; n++) {
          const data = { volume: 20, pcm: new Uint8Array(2730).fill(n) }
          node.port.onmessage?.(new MessageEvent('message', { data: { op: 'buffer', data } }))
        }
      }, chunksPerSecond * stepSeconds)
      await companion.clock.runFor(stepSeconds * 1000)
    }
  }
}

interface SpeechState {
  tasks: { sockets: number; bytes: number }[]
}

const speechState = async ({ address }: RunningService) =>
  (await (await fetch(`${address}/_control/speech`)).json()) as SpeechState

/** In MB. */
export async function heapOf(devtools: CDPSession): Promise<number> {
  await devtools.send('HeapProfiler.collectGarbage')
  const { usedSize } = await devtools.send('Runtime.getHeapUsage')
  return usedSize / 2 ** 20
}
