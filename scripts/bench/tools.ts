/*
 * Measures two screen tools of a client in a lesson, each against the least work that could do the
 * same. A screenshot is timed until it is ready and compared with a bare capture of one frame. The
 * pointer tools are judged by the frames that the overlay draws during a drag, with and without a
 * tool. Both use the same client in turn, so each shot is closed before the next reading starts.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import type { ClientUnderTest } from '../../test/support/client'
import { Rig } from '../../test/support/rig'
import type { Screen } from '../../test/support/screen'
import { compare, countFrames, ratio, timed, type Bench, type Figure } from './measure'

/** A shot waits this long on purpose, for the menu that started it to leave the screen. */
const settleTime = 200

export async function measure({ service }: Bench): Promise<Figure[]> {
  if (process.platform !== 'linux') return [{ what: 'Screen tools', measured: 'not measured: needs X11' }]
  const rig = new Rig(service)
  try {
    const screen = await rig.screen()
    const client = await rig.inLesson()
    return [await secondShot(client), ...(await pointerFrames(client, screen))]
  } finally {
    await rig.stop()
  }
}

async function secondShot(client: ClientUnderTest): Promise<Figure> {
  await client.send('enable-screenshot')
  const page = await client.window('/screenshot/index.html')
  // The function runs in the page, where this scope doesn't exist, so `ready` has to be passed
  // along.
  const untilReady = (ready: boolean) =>
    page.waitForFunction(ready => Boolean(document.querySelector('.screenshot.ready')) === ready, ready)
  async function close(): Promise<void> {
    await client.send('close-screenshot')
    await untilReady(false)
    await sleep(300)
  }
  // The first shot isn't timed. It gets the window past its first use, so that the rounds below
  // all measure a repeated shot.
  await untilReady(true)
  await close()

  async function shoot(): Promise<number> {
    const time = await timed(() => client.send('enable-screenshot').then(() => untilReady(true)))
    await close()
    // Closing happens after the clock has stopped. A reading of 450 ms counts as 250, which holds
    // only while `settleTime` matches the client's own wait.
    return time - settleTime
  }
  return {
    what: `A second shot until it can be cropped, less its fixed ${settleTime} ms, against a bare capture of the screen`,
    measured: ratio(await compare(shoot, () => timed(() => captureOneFrame(client.page)), 5)),
    wanted: 'at most 2 times',
  }
}

function captureOneFrame(page: Page): Promise<void> {
  return page.evaluate(async () => {
    const stream = await navigator.mediaDevices.getDisplayMedia({ video: true })
    const video = Object.assign(document.createElement('video'), { muted: true, srcObject: stream })
    await video.play()
    ;(await createImageBitmap(video)).close()
    // Ends the capture, so that the next round has to start a new one.
    for (const track of stream.getTracks()) track.stop()
  })
}

async function pointerFrames(client: ClientUnderTest, screen: Screen): Promise<Figure[]> {
  const overlay = await client.window('#/laser')
  await client.send('open-laser')
  await screen.point(960, 540)

  /** Without a tool the window still covers the display: that is the empty overlay. */
  async function framesWith(tool?: string): Promise<number> {
    // Without a tool, `enable` is false and `activeTool` is left out altogether.
    await client.dispatch('setLaster', { enable: Boolean(tool), ...(tool && { activeTool: tool }) })
    if (tool) await overlay.locator(tool === 'magnifier' ? '.lens' : `.lesson-${tool}`).waitFor()
    await sleep(300)
    return (await countFrames(overlay, () => dragInCircles(overlay))).perSecond
  }

  const figures: Figure[] = []
  for (const tool of ['spotlight', 'laser', 'magnifier']) {
    const { ours, baseline } = await compare(
      () => framesWith(tool),
      () => framesWith(),
      3,
    )
    figures.push({
      what: `Frames while the ${tool} follows a drag, against an empty overlay`,
      measured: `${Math.round((100 * ours) / baseline)} % (${Math.round(ours)} to ${Math.round(baseline)} a second)`,
      wanted: 'at least 90 %',
    })
  }
  return figures
}

async function dragInCircles({ mouse }: Page): Promise<void> {
  // This is where the circle is at time 0: 960 + 300 and 540 + 0. The drag therefore begins
  // without a jump.
  await mouse.move(1260, 540)
  await mouse.down()
  const start = performance.now()
  // The angle follows the clock and not the number of moves, so a slow page gets fewer moves but
  // the same path: 1500 / 200 is 7.5 radians, a little over one turn.
  for (let time = 0; time < 1500; time = performance.now() - start) {
    await mouse.move(960 + 300 * Math.cos(time / 200), 540 + 300 * Math.sin(time / 200))
  }
  await mouse.up()
}
