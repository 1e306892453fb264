/*
 * Compares how many frames a second reach the screen from a transparent window and from an opaque
 * one. A small client shows the same moving text in both, on a display started for this purpose.
 * The frames are counted from outside, by reading a strip of the screen again and again and noting
 * each change.
 */
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { Desktop } from '@/shell/chromium/desktop'
import { startFixture, type Fixture } from '../../test/shell/small-client/start'
import { startDisplay } from '../../test/support/display'
import { compare, type Bench, type Figure } from './measure'

const page = 'test/shell/small-client/overlay.html'
/** A strip of the screen through the first line of moving text. */
const strip = { x: 0, y: 320, width: 1920, height: 8 }

export async function measure({ folder }: Bench): Promise<Figure[]> {
  const what = 'Frames of a transparent full-screen window with moving text, against an opaque one'
  const wanted = 'at least 90 %'
  if (process.platform !== 'linux') return [{ what, measured: 'not measured: needs X11', wanted }]

  const display = await startDisplay()
  const desktop = await Desktop.connect(display.env.DISPLAY, 1)
  const client = startFixture(display.env, { folder: join(folder, 'client') })
  try {
    const { ours, baseline } = await compare(
      () => framesOnScreen(client, desktop, true),
      () => framesOnScreen(client, desktop, false),
      3,
    )
    const measured = `${Math.round((100 * ours) / baseline)} % (${Math.round(ours)} to ${Math.round(baseline)} a second)`
    return [{ what, measured, wanted }]
  } finally {
    // The client goes first and is waited for, because it still draws on the display that is
    // stopped last.
    client.process.kill()
    await client.ended
    desktop.client.terminate()
    display.stop()
  }
}

/** Counts distinct pictures on the X screen: a page's own frames may never get through the compositor. */
async function framesOnScreen(client: Fixture, desktop: Desktop, transparent: boolean): Promise<number> {
  await client.run(
    async ({ BrowserWindow, screen }, { page, transparent }) => {
      const earlier = BrowserWindow.getAllWindows()
      const win = new BrowserWindow({ ...screen.getPrimaryDisplay().bounds, frame: false, transparent })
      // The old windows go only once the new one exists: by default, Electron quits when its last
      // window closes.
      for (const old of earlier) old.destroy()
      await win.loadFile(page)
    },
    { page, transparent },
  )
  await sleep(1000)
  const seconds = 2
  const end = performance.now() + seconds * 1000
  let frames = 0
  let last: Buffer | undefined
  while (performance.now() < end) {
    const { data } = await desktop.pixelsOf(strip)
    // The first picture has nothing to be compared with and doesn't count. Changes between two
    // reads count as one.
    if (last && !data.equals(last)) frames++
    last = Buffer.from(data)
    await sleep(3)
  }
  // 118 changes in 2 seconds are 59 frames a second.
  return frames / seconds
}
