/*
 * Loads the danmu overlay for ten minutes and reports its frame rate, the danmu in flight, its DOM
 * nodes and its heap. The frame rate of the empty overlay is taken first, as the baseline. A timer
 * then posts messages from a student's phone while the overlay is read at set moments. Nodes and
 * heap are compared between the first minute and the tenth, which shows whether finished danmu are
 * let go.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { DanmuStyle } from '@/shared/service-constants'
import { useTile } from '../../test/support/actions-bar'
import { Rig } from '../../test/support/rig'
import { countFrames, median, type Bench, type Figure } from './measure'

const minute = 60_000
const perMinute = 1000

/**
 * Takes ten minutes. Students' danmu go through the service, the lesson page and the store to the overlay. The
 * default speed puts the most on screen, and its queue lets only half of them in. The cuboid has the most elements.
 */
export async function measure({ service }: Bench): Promise<Figure[]> {
  const rig = new Rig(service)
  let timer: NodeJS.Timeout | undefined
  try {
    if (process.platform === 'linux') await rig.screen()
    const client = await rig.inLesson()
    const { phone } = await rig.school.checkIn('Priya Nair', client.inviteCode)
    await client.dispatch('setNormalSet', { DanmuMode: DanmuStyle.COLORFUL })
    await useTile(client, '课堂互动', '弹幕')
    await client.page.getByRole('switch', { name: '弹幕已关闭' }).click()
    await client.button('关闭', client.page.locator('.lesson-danmus')).click()
    const overlay = await client.window('#/danmulive')
    await overlay.getByText('老师已开启弹幕').waitFor()
    // The notice is on the overlay too, so the baseline waits until it has gone.
    await overlay.getByText('老师已开启弹幕').waitFor({ state: 'detached' })
    const empty = await frames(overlay)

    let sent = 0
    // 60,000 ms over 1,000 messages is one every 60 ms.
    timer = setInterval(() => {
      const message = `第${sent++}条：这个例子很清楚`
      // Nobody awaits the post, so a failure is logged here and does not end the run as an
      // unhandled rejection.
      phone.post('/api/v3/lesson/danmu/send', { message }).catch(console.error)
    }, minute / perMinute)
    const started = Date.now()
    await sleep(15_000)
    const busy = await frames(overlay)
    // Sleeps until one minute after the start, not for a further minute. The 15 seconds and five
    // samples of two seconds have already used about 25.
    await sleep(started + minute - Date.now())
    const early = await holdings(overlay)
    await sleep(started + 10 * minute - Date.now())
    const late = await holdings(overlay)

    return [
      {
        what: 'Danmu sent a minute, and those on screen at once (default speed, cuboids)',
        measured: `${Math.round(sent / 10)} and ${late.flying}`,
      },
      {
        what: 'Frames of the overlay at 1,000 danmu a minute, against an empty overlay',
        measured: `${Math.round((100 * busy) / empty)} % (${Math.round(busy)} to ${Math.round(empty)} a second)`,
        wanted: 'at least 90 %',
      },
      {
        what: 'Its DOM nodes, detached ones included, after ten minutes and after one',
        measured: `${late.nodes} and ${early.nodes}`,
        wanted: 'no more',
      },
      {
        what: 'Its heap, waiting danmu included, after ten minutes and after one',
        measured: `${late.megabytes.toFixed(2)} and ${early.megabytes.toFixed(2)} MB`,
        wanted: 'no more',
      },
    ]
  } finally {
    // Stops the posts before the rig goes. The timer is still undefined if the setup failed, which
    // `clearInterval` accepts.
    clearInterval(timer)
    await rig.stop()
  }
}

async function frames(overlay: Page): Promise<number> {
  const samples: number[] = []
  while (samples.length < 5) samples.push((await countFrames(overlay, 2000)).perSecond)
  // The median of five samples keeps one disturbed sample from deciding the result.
  return median(samples)
}

async function holdings(overlay: Page) {
  const devtools = await overlay.context().newCDPSession(overlay)
  // Collects garbage first, so that the heap and the node count hold what is still referenced and
  // not what merely awaits collection.
  await devtools.send('HeapProfiler.collectGarbage')
  const { usedSize } = await devtools.send('Runtime.getHeapUsage')
  const { nodes } = await devtools.send('Memory.getDOMCounters')
  await devtools.detach()
  // Counts the direct children of the stage as the danmu now on screen.
  const flying = await overlay.evaluate<number>(`document.querySelector('.stage').childElementCount`)
  return { nodes, flying, megabytes: usedSize / 2 ** 20 }
}
