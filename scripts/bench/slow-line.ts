/** A live on a line that is too slow for it. Takes six minutes. */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { liveState } from '../../test/support/live'
import { cameraArgs } from '../../test/support/media'
import { Rig } from '../../test/support/rig'
import { startLine } from '../../test/support/slow-line'
import { openVideoDialog, startVideoLive } from '../../test/support/video-live'
import type { Bench, Figure } from './measure'

const measuredTime = 300_000
/** 70 % of what the lowest quality takes: 1000 for the picture, 128 for the sound. */
const kilobits = 790

export async function measure({ service, folder }: Bench): Promise<Figure[]> {
  const rig = new Rig(service)
  try {
    const { port } = new URL(service.address)
    const line = await startLine(Number(port))
    rig.onStop(line.close)
    line.limit((1000 * kilobits) / 8)
    const ffmpeg = join(folder, 'ffmpeg')
    const script = `#!/bin/bash\nexec ffmpeg "\${@/127.0.0.1:${port}/127.0.0.1:${line.port}}"\n`
    await writeFile(ffmpeg, script, { mode: 0o755 })

    await rig.screen()
    const env = { LUMORA_FFMPEG: ffmpeg }
    const client = await rig.inLesson({ args: await cameraArgs('red'), env })
    await startVideoLive(client, await openVideoDialog(client))
    await moveSomething(client.page)

    const times = async () => (await liveState(service)).pushes[0]?.times
    const started = Date.now()
    /** A new connection counts from zero again. */
    let [last, usual, delay, connections] = [Infinity, 0, 0, 0]
    while (Date.now() < started + measuredTime) {
      const sound = (await times())?.audio ?? last
      if (sound < last) {
        usual = Infinity
        connections++
      }
      last = sound
      usual = Math.min(usual, Date.now() - sound)
      delay = Date.now() - sound - usual
      await sleep(500)
    }
    const { audio = 0, video = 0 } = (await times()) ?? {}
    const reconnects = connections > 1 ? `, ${connections - 1} reconnects` : ''
    return [
      {
        what: `Delay of a live after five minutes on a line of ${kilobits} kbit/s, 70 % of what it needs`,
        measured: `${(delay / 1000).toFixed(1)} s, its picture ${((audio - video) / 1000).toFixed(1)} s more${reconnects}`,
        wanted: 'some seconds',
      },
    ]
  } finally {
    await rig.stop()
  }
}

/** The encoder uses its full rate as long as something moves. */
const moveSomething = (page: Page) =>
  page.evaluate(() => {
    const box = document.body.appendChild(document.createElement('div'))
    box.style.cssText =
      'position: fixed; inset: 200px auto auto 0; z-index: 999; padding: 80px; background: red'
    const across = { transform: ['none', 'translateX(80vw)'] }
    box.animate(across, { duration: 5000, iterations: Infinity, direction: 'alternate' })
  })
