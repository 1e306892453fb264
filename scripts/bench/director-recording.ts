/*
 * Records a lesson window for three minutes and compares the growth in memory with the growth of
 * the file, to show whether recorded pieces stay in memory. Noise is painted over the slide so
 * that the file really grows. Memory is the sum over the browser's processes and the main process,
 * which is read from `/proc`, so this needs Linux.
 */
import { readdir, readFile, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { withColouredSlides } from '../../test/director/coloured-slides'
import { Rig } from '../../test/support/rig'
import { median, processMemory, type Bench, type Figure } from './measure'

/**
 * The warm-up is left out of the growth, because memory also rises while a recording gets going.
 */
const seconds = { warmUp: 30, measured: 180 }
const sum = (numbers: number[]) => numbers.reduce((one, other) => one + other, 0)

export async function measure({ service }: Bench): Promise<Figure[]> {
  const rig = new Rig(service)
  try {
    const { client, station, lessonWindow, location } = await withColouredSlides(rig, 'record')
    await lessonWindow.locator('.repaint-counter').waitFor()
    // A plain slide would encode to almost nothing, and hide pieces that are kept.
    await lessonWindow.evaluate(() => {
      // A canvas without a size of its own has 300 by 150 pixels, which is why the squares below
      // stay within those numbers while the style stretches them over the window.
      const canvas = document.body.appendChild(document.createElement('canvas'))
      canvas.style.cssText = 'position: fixed; inset: 0; width: 100%; height: 100%'
      const context = canvas.getContext('2d')!
      setInterval(() => {
        for (let n = 0; n < 40; n++) {
          context.fillStyle = `hsl(${360 * Math.random()} 80% 50%)`
          context.fillRect(300 * Math.random(), 150 * Math.random(), 6, 6)
        }
      }, 50)
    })
    await station.getByRole('button', { name: '开始录制' }).click()

    const context = lessonWindow.context()
    const devtools = await context.newCDPSession(lessonWindow)
    async function memory(): Promise<number> {
      await devtools.send('HeapProfiler.collectGarbage')
      const main = await readFile(`/proc/${client.launched.process.pid}/smaps_rollup`, 'utf8')
      // Pss splits shared pages among the processes that use them, so adding processes up does not
      // count those pages twice. The kernel gives it in kB: 204,800 becomes 200 MB.
      return sum(await processMemory(context.browser()!)) + Number(/^Pss:\s+(\d+)/m.exec(main)![1]) / 1024
    }
    async function sample() {
      const samples = []
      // Five readings a second apart, of which the median counts, so a short peak does not pass
      // for growth.
      for (let n = 0; n < 5; n++) samples.push(await sleep(1000).then(memory))
      // Takes the first entry of the recording folder as the file, so the recording must already
      // have created it.
      const [name] = await readdir(location)
      return { memory: median(samples), file: (await stat(join(location, name!))).size / 2 ** 20 }
    }

    await sleep(1000 * seconds.warmUp)
    const before = await sample()
    await sleep(1000 * seconds.measured)
    const after = await sample()
    const growth = (key: keyof typeof before) => `${(after[key] - before[key]).toFixed(1)} MB`
    return [
      {
        what: 'Growth of the memory of all processes in three minutes of recording',
        measured: `${growth('memory')} (from ${Math.round(before.memory)} MB), while the file grew by ${growth('file')}`,
        wanted: 'no growth with the file',
      },
    ]
  } finally {
    await rig.stop()
  }
}
