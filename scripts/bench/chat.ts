/*
 * Checks whether a streamed reply gets more expensive to show as it grows. A short first reply
 * warms the assistant up, then a long one is sampled for three seconds near its start and again
 * near its end. Each sample divides the main thread's busy time by the characters that appeared
 * meanwhile, so an uneven pace hardly matters.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { openAssistant, replies } from '../../test/support/assistant'
import { Rig } from '../../test/support/rig'
import { taskClock, type Bench, type Figure } from './measure'

const characters = 20_000
/** A piece, and the milliseconds between two. */
const length = 100
const delay = 80
const sampleTime = 3000

const paragraph =
  '牛顿第二定律说明，物体的加速度与作用力成正比，即力等于质量乘加速度。质量越大，加速度越小。\n\n'

/** The assistant receives a long reply at an even pace. */
export async function measure({ service }: Bench): Promise<Figure[]> {
  const rig = new Rig(service)
  try {
    const assistant = await openAssistant(rig, await rig.signedIn())
    async function ask(text: string): Promise<void> {
      // The reply is set before the question is sent, because the question is what starts it.
      await rig.school.control('ai/reply', { text, length, delay })
      await assistant.locator('textarea').fill('问题')
      await assistant.keyboard.press('Enter')
    }
    await ask(paragraph) // the first reply also loads and compiles
    await replies(assistant).waitFor()

    const typed = assistant.locator('.streaming .markdown-body')
    const shown = async () => (await typed.textContent())!.length
    const busyTime = await taskClock(assistant)
    /** The main thread's time for as many characters as a piece has. */
    async function costOfPiece(): Promise<number> {
      const before = { time: await busyTime(), shown: await shown() }
      await sleep(sampleTime)
      // With 100 characters every 80 ms, a sample sees about 3,750. If the thread was busy for 300
      // ms, a piece of 100 costs 8 ms.
      return (((await busyTime()) - before.time) / ((await shown()) - before.shown)) * length
    }
    await ask(paragraph.repeat(Math.ceil(characters / paragraph.length)))
    await typed.waitFor()
    const first = await costOfPiece()
    // Starts the last sample at 16,000 characters. The 4,000 or so that remain take about 3.2
    // seconds to arrive, just over one sample.
    while ((await shown()) < 0.8 * characters) await sleep(500)
    const last = await costOfPiece()
    return [
      {
        what: 'Main-thread time for a piece of a streamed reply, at the end of 20,000 characters and at the beginning',
        measured: `${(last / first).toFixed(2)} times (${last.toFixed(1)} to ${first.toFixed(1)} ms)`,
        wanted: 'at most 3 times',
      },
    ]
  } finally {
    await rig.stop()
  }
}
