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

/**
 * Five minutes. The rate covers all of them, the two delays only the last 60 seconds.
 */
const measuredTime = 300_000
/** 70 % of what the lowest quality takes: 1000 for the picture, 128 for the sound. */
const kilobits = 790

export async function measure({ service, folder }: Bench): Promise<Figure[]> {
  const rig = new Rig(service)
  try {
    const { port } = new URL(service.address)
    // The line is given bytes per second: 790 kbit/s are 98,750.
    const line = await startLine(Number(port), (1000 * kilobits) / 8)
    rig.onStop(line.close)
    const ffmpeg = join(folder, 'ffmpeg')
    // Bash replaces the service's port by the line's in each argument, which sends ffmpeg's
    // connection over the slow line. `exec` puts ffmpeg in the shell's place, so signals and the
    // exit code pass straight through.
    const script = `#!/bin/bash\nexec ffmpeg "\${@/127.0.0.1:${port}/127.0.0.1:${line.port}}"\n`
    await writeFile(ffmpeg, script, { mode: 0o755 })

    await rig.screen()
    const env = { LUMORA_FFMPEG: ffmpeg }
    const client = await rig.inLesson({ args: await cameraArgs('red'), env })
    await startVideoLive(client, await openVideoDialog(client))
    await moveDetail(client.page)

    const started = Date.now()
    const before = line.carried()
    /** In the last minute, at worst. A new connection counts from zero again. */
    let [last, usual, delay, pictureDelay, connections] = [Infinity, 0, 0, 0, 0]
    while (Date.now() < started + measuredTime) {
      const times = (await liveState(service)).pushes[0]?.times
      if (times) {
        // Sound time that runs backwards means a new connection. The first sample is below
        // Infinity too, so the first connection counts as one, and the report subtracts it.
        if (times.audio < last) {
          usual = Infinity
          connections++
        }
        last = times.audio
        // The two clocks have different zeros, so their difference means nothing by itself. Its
        // minimum on this connection stands for no delay: if it was 5,000 at best and is 8,000
        // now, the sound is 3 s late.
        usual = Math.min(usual, Date.now() - last)
        if (Date.now() > started + measuredTime - 60_000) {
          delay = Math.max(delay, Date.now() - last - usual)
          pictureDelay = Math.max(pictureDelay, last - times.video)
        }
      }
      await sleep(500)
    }
    // Bits per millisecond are kbit/s: 29,625,000 bytes in 300,000 ms give 790. Subtracting
    // `before` leaves out what the start of the live sent.
    const rate = Math.round((8 * (line.carried() - before)) / (Date.now() - started))
    const reconnects = connections > 1 ? `, ${connections - 1} reconnects` : ''
    return [
      {
        what: `Delay of a live after five minutes on a line of ${kilobits} kbit/s, 70 % of what it needs`,
        measured: `${(delay / 1000).toFixed(1)} s, its picture ${(pictureDelay / 1000).toFixed(1)} s more, at ${rate} kbit/s${reconnects}`,
        wanted: 'some seconds',
      },
    ]
  } finally {
    await rig.stop()
  }
}

/** Covers the lesson with a large picture that moves. It has the detail of a photo, or the line would be fast enough. */
const moveDetail = (page: Page) =>
  page.evaluate(() => {
    const frame = document.body.appendChild(document.createElement('div'))
    frame.style.cssText = 'position: fixed; inset: 0; z-index: 999; overflow: hidden; pointer-events: none'
    // The animation shifts the picture by up to 2000 and 900 pixels, so it still covers a window
    // of 2096 by 1148.
    const [width, height] = [4096, 2048]
    const canvas = frame.appendChild(Object.assign(document.createElement('canvas'), { width, height }))
    const context = canvas.getContext('2d')!
    // The finer, the fainter.
    for (let size = 512, alpha = 0.6; size >= 4; size /= 2, alpha *= 0.85) {
      const spots = new ImageData(width / size, height / size)
      for (let index = 0; index < spots.data.length; index++)
        spots.data[index] = index % 4 === 3 ? 255 : Math.random() * 256
      // `putImageData` neither scales nor blends, so the spots take a detour through a canvas of
      // their own, which `drawImage` can enlarge and fade.
      const layer = new OffscreenCanvas(spots.width, spots.height)
      layer.getContext('2d')!.putImageData(spots, 0, 0)
      context.globalAlpha = alpha
      context.drawImage(layer, 0, 0, width, height)
    }
    const across = { transform: ['none', 'translate(-2000px, -900px)'] }
    canvas.animate(across, { duration: 8000, iterations: Infinity, direction: 'alternate' })
  })
