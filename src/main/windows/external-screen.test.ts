/*
 * Checks which display is chosen for a given origin, and how wide its bounds come out, using a row
 * of displays made up here.
 */
import { expect, it } from 'vitest'
import { externalBounds } from './external-screen'

const display = (id: number, x: number, width = 1920, scaleFactor = 1) => ({
  id,
  bounds: { x, y: 0, width, height: 1080 },
  scaleFactor,
})
const laptop = display(1, 0)
const beamer = display(2, 1920)
const wall = display(3, 3840)

/**
 * No display starts at 7, so that case falls back to the beamer. In the last one the saved scale
 * is 1.25 and the current one 1, hence 1920 * 1.25 = 2400.
 */
const cases = [
  { name: 'one display: nowhere to go', displays: [laptop], left: 1920, expected: undefined },
  { name: 'the display at that place', displays: [laptop, beamer, wall], left: 3840, expected: [3840, 1920] },
  {
    name: 'else the first beside the main one',
    displays: [laptop, beamer, wall],
    left: 7,
    expected: [1920, 1920],
  },
  {
    name: 'a display whose scale has changed since',
    displays: [laptop, beamer],
    saved: [laptop, display(2, 1920, 1920, 1.25)],
    left: 1920,
    expected: [1920, 2400],
  },
]
// Without a saved list of its own, a case uses the current displays, so no scale has changed.
for (const { name, displays, saved = displays, left, expected } of cases) {
  it(name, () => {
    const bounds = externalBounds(displays, saved, { left, top: 0 })?.bounds
    expect(bounds && [bounds.x, bounds.width]).toEqual(expected)
  })
}
