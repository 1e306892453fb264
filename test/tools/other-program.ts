/*
 * Puts a plain window of a separate X client on the test display, so that a test can tell from
 * pixel colours what an overlay does to another program. The exported rectangles and colours both
 * draw the window and give the expected values, which the two helpers at the end compare and
 * darken.
 */
import { expect } from 'vitest'
import { Desktop } from '@/shell/chromium/desktop'
import type { Rig } from '../support/rig'
import type { Screen } from '../support/screen'

export type Color = [red: number, green: number, blue: number]

/** A blue window with a yellow square in it, in screen pixels. */
export const otherWindow = { x: 200, y: 150, width: 900, height: 600, color: [32, 96, 192] as Color }
export const square = { x: 600, y: 400, width: 40, height: 40, color: [240, 208, 32] as Color }

/** Shows `otherWindow` above everything that is on the screen now. */
export async function showOtherProgram(rig: Rig, { env }: Screen): Promise<void> {
  const desktop = await Desktop.connect(env.DISPLAY, 1)
  const { client, root } = desktop
  rig.onStop(() => client.terminate())

  function create(parent: number, { x, y, width, height, color: [red, green, blue] }: typeof square): number {
    const id = client.AllocID()
    // One byte per channel: [32, 96, 192] becomes 0x2060c0.
    const attributes = { backgroundPixel: (red << 16) | (green << 8) | blue }
    client.CreateWindow(id, parent, x, y, width, height, 0, 0, 1, 0, attributes)
    return id
  }
  const outer = create(root, otherWindow)
  // A child is placed relative to its parent, so the square goes to (600 - 200, 400 - 150) = (400,
  // 250).
  client.MapWindow(create(outer, { ...square, x: square.x - otherWindow.x, y: square.y - otherWindow.y }))
  desktop.write(outer, '_MOTIF_WM_HINTS', '_MOTIF_WM_HINTS', [2, 0, 0, 0, 0])
  const place = [1 /* by the user */, otherWindow.x, otherWindow.y, ...Array<number>(15).fill(0)]
  desktop.write(outer, 'WM_NORMAL_HINTS', 'WM_SIZE_HINTS', place)
  client.MapWindow(outer)
  // Mapping is only a request; the window counts as shown once the window manager reports it
  // active.
  const active = async () => (await desktop.numbers(root, '_NET_ACTIVE_WINDOW'))[0]
  await expect.poll(active).toBe(outer)
}

/** JPEG and video frames change a colour slightly. */
export const isNear = (actual: number[], expected: number[], tolerance = 16): boolean =>
  expected.every((channel, index) => Math.abs(channel - actual[index]!) <= tolerance)

/**
 * [32, 96, 192] becomes [8, 24, 48].
 */
export const dimmed = (color: Color): number[] => color.map(channel => channel / 4)
