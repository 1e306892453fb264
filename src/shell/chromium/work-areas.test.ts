import type { Rectangle } from 'electron'
import { expect, it } from 'vitest'
import { workAreas } from './work-areas'

const [root, panel, side, lesson] = [1, 2, 3, 4]
const [laptop, projector] = ['1920x1080+0+0', '1280x720+1920+0']

/**
 * Reads width, height, x and y in that order: '1280x720+1920+0' becomes x 1920, y 0, width 1280,
 * height 720. Offsets cannot be negative, as only x and + separate the parts.
 */
function box(name: string): Rectangle {
  const [width, height, x, y] = name.split(/[x+]/).map(Number) as [number, number, number, number]
  return { x, y, width, height }
}

interface Played {
  name: string
  monitors: string[]
  windows: Record<number, string>
  /**
   * Keyed by window and property, as in `2 _NET_WM_STRUT`. A key that is left out reads as an
   * empty property.
   */
  numbers: Record<string, number[]>
  expected: string[]
}

it.for<Played>([
  {
    name: 'a panel at the bottom of the shorter monitor, as openbox and tint2 tell it',
    monitors: [laptop, projector],
    windows: { [lesson]: '1920x690+0+0', [panel]: '1280x30+1920+690' },
    numbers: {
      [`${root} _NET_WORKAREA`]: [0, 0, 3200, 690, 0, 0, 3200, 690],
      [`${panel} _NET_WM_STRUT_PARTIAL`]: [0, 0, 0, 390, 0, 0, 0, 0, 0, 0, 1920, 3199],
      [`${panel} _NET_WM_STRUT`]: [0, 0, 0, 390],
    },
    expected: [laptop, '1280x690+1920+0'],
  },
  {
    name: 'panels between two monitors and on top of one, told in the old way',
    monitors: [laptop, projector],
    windows: { [panel]: '1920x40+0+0', [side]: '50x1080+1870+0' },
    numbers: {
      [`${root} _NET_WORKAREA`]: [0, 40, 1870, 1040],
      [`${panel} _NET_WM_STRUT`]: [0, 0, 40, 0],
      [`${side} _NET_WM_STRUT`]: [0, 1330, 0, 0],
    },
    expected: ['1870x1040+0+40', projector],
  },
  {
    name: "GNOME's bar, which is no window",
    monitors: [laptop, projector],
    windows: { [lesson]: laptop },
    numbers: {
      [`${root} _NET_WORKAREA`]: [0, 32, 3200, 1048, 0, 32, 3200, 1048],
      [`${root} _GTK_WORKAREAS_D0`]: [0, 32, 1920, 1048, 1920, 0, 1280, 720],
    },
    expected: ['1920x1048+0+32', projector],
  },
  {
    name: 'a desktop that tells one work area, and no panels',
    monitors: [laptop],
    windows: { [lesson]: laptop },
    numbers: { [`${root} _NET_WORKAREA`]: [0, 0, 1920, 1036, 0, 0, 1920, 1036] },
    expected: ['1920x1036+0+0'],
  },
  { name: 'no window manager', monitors: [laptop], windows: {}, numbers: {}, expected: [laptop] },
])('finds the work areas: $name', async ({ monitors, windows, numbers, expected }) => {
  // Struts count from the edges of this whole desktop. In the first case a bottom strut of 390
  // leaves 1080 - 390 = 690 rows, which cuts the projector from 720 to 690.
  const bounds: Record<number, string> = { [root]: '3200x1080+0+0', ...windows }
  const desktop = {
    root,
    numbers: async (wid: number, property: string) =>
      property === '_NET_CLIENT_LIST'
        ? Object.keys(windows).map(Number)
        : (numbers[`${wid} ${property}`] ?? []),
    boundsOf: async (wid: number) => box(bounds[wid]!),
  }
  expect(await workAreas(desktop, monitors.map(box))).toEqual(expected.map(box))
})
