/*
 * Puts a plain window on the test's display through a separate X11 connection, so that tests can
 * share, cover or close a window that isn't the client's. The connection lasts until the rig
 * stops, and the window with it unless it is closed earlier.
 */
import x11, { type XDisplay } from 'x11'
import { answer } from '@/shell/chromium/desktop'
import type { Rig } from '../support/rig'
import type { Screen } from '../support/screen'

/**
 * The X11 mask bit 1 << 2. Without it the server reports no clicks on the window.
 */
const buttonPress = 4

/**
 * Opens another program's window, of one colour, at this distance from the screen's left edge. `clicks` counts those
 * that it has got.
 */
export async function showWindow(rig: Rig, { env }: Screen, title: string, colour: number, x: number) {
  const display = await answer<XDisplay>(reply => x11.createClient({ display: env.DISPLAY }, reply))
  const { client } = display
  rig.onStop(() => client.terminate())
  const atom = (name: string) => answer<number>(reply => client.InternAtom(false, name, reply))

  const id = client.AllocID()
  client.CreateWindow(id, display.screen[0]!.root, x, 400, 400, 300, 0, 0, 1, 0, {
    backgroundPixel: colour,
    eventMask: buttonPress,
  })
  let clicks = 0
  client.on('event', ({ name }) => void (name === 'ButtonPress' && clicks++))
  // The title is set before the window is mapped, so it is there from the first moment the window
  // shows.
  client.ChangeProperty(0, id, await atom('_NET_WM_NAME'), await atom('UTF8_STRING'), 8, Buffer.from(title))
  client.MapWindow(id)
  // A window manager may choose its own place for a window when it is mapped, so the position is
  // asked for again.
  client.MoveWindow(id, x, 400)
  return { clicks: () => clicks, close: () => client.DestroyWindow(id) }
}
