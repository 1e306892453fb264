import x11, { type XDisplay } from 'x11'
import { answer } from '@/shell/chromium/desktop'
import type { Rig } from '../support/rig'
import type { Screen } from '../support/screen'

export type Color = [red: number, green: number, blue: number]

/** A blue window with a yellow square in it, in screen pixels. */
export const otherWindow = { x: 200, y: 150, width: 900, height: 600, color: [32, 96, 192] as Color }
export const square = { x: 600, y: 400, width: 40, height: 40, color: [240, 208, 32] as Color }

/** Shows `otherWindow` above everything that is on the screen now. */
export async function showOtherProgram(rig: Rig, { env }: Screen): Promise<void> {
  const display = await answer<XDisplay>(reply => x11.createClient({ display: env.DISPLAY }, reply))
  const { client } = display
  rig.onStop(() => client.terminate())

  function show(parent: number, { x, y, width, height, color: [red, green, blue] }: typeof square): number {
    const id = client.AllocID()
    const attributes = { backgroundPixel: (red << 16) | (green << 8) | blue, overrideRedirect: 1 }
    client.CreateWindow(id, parent, x, y, width, height, 0, 0, 1, 0, attributes)
    client.MapWindow(id)
    return id
  }
  const outer = show(display.screen[0]!.root, otherWindow)
  show(outer, { ...square, x: square.x - otherWindow.x, y: square.y - otherWindow.y })
}

/** JPEG and video frames change a colour slightly. */
export const isNear = (actual: number[], expected: number[], tolerance = 16): boolean =>
  expected.every((channel, index) => Math.abs(channel - actual[index]!) <= tolerance)

export const dimmed = (color: Color): number[] => color.map(channel => channel / 4)
