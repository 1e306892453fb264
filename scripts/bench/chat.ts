import { setTimeout as sleep } from 'node:timers/promises'
import { openAssistant, replies } from '../../test/support/assistant'
import { Rig } from '../../test/support/rig'
import { ratio, taskClock, type Bench, type Figure } from './measure'

const characters = 20_000
const length = 100
const delay = 100
const pieces = characters / length
/** How many pieces at the beginning and at the end are measured. */
const counted = 30

const paragraph = '牛顿第二定律说明，物体的加速度与作用力成正比，$F=ma$。**重点**：质量越大，加速度越小。\n\n'

/** The assistant receives a long reply at an even pace. */
export async function measure({ service }: Bench): Promise<Figure[]> {
  const rig = new Rig(service, reason => {
    throw new Error(reason)
  })
  try {
    const assistant = await openAssistant(rig, await rig.signedIn())
    async function ask(text: string): Promise<void> {
      await rig.school.control('ai/reply', { text, length, delay })
      await assistant.locator('textarea').fill('问题')
      await assistant.keyboard.press('Enter')
    }
    await ask(paragraph) // the first reply also loads and compiles
    await replies(assistant).waitFor()

    const busyTime = await taskClock(assistant)
    /** The main thread's time for each piece that arrives in the meantime. */
    async function costOfPieces(): Promise<number> {
      const before = await busyTime()
      await sleep(counted * delay)
      return ((await busyTime()) - before) / counted
    }
    await ask(paragraph.repeat(characters / paragraph.length + 1).slice(0, characters))
    await assistant.locator('.streaming .markdown-body').waitFor()
    const baseline = await costOfPieces()
    await sleep((pieces - 2 * counted) * delay)
    const ours = await costOfPieces()
    return [
      {
        what: 'Main-thread time for a piece of a streamed reply, at the end of 20,000 characters and at the beginning',
        measured: ratio({ ours, baseline }),
        wanted: 'at most 3 times',
      },
    ]
  } finally {
    await rig.stop()
  }
}
