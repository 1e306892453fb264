/*
 * Checks where the submit button and its wrapper land for given display and slide sizes. Each row
 * computes its geometry while the table is built, and the shared test body compares it with the
 * literal boxes.
 */
import { expect, it } from 'vitest'
import { macGeometry, windowsGeometry } from './bar-geometry'

const size = (width: number, height: number) => ({ width, height })
const box = (left: number, top: number, width: number, height: number) => ({ left, top, width, height })
const submit = box(800, 480, 120, 40)

// In the first row the scale is 1920 / 960 = 2, so the slide is 1080 high and leaves (1200 - 1080)
// / 2 = 60 above it.
it.for([
  {
    name: 'bars above and below',
    actual: windowsGeometry(size(1920, 1200), size(960, 540), submit),
    expected: { wrapper: { left: 0, top: 60, width: 1920 }, button: box(1600, 960, 240, 80) },
  },
  {
    name: 'bars at the sides',
    actual: windowsGeometry(size(2560, 1080), size(960, 540), submit),
    expected: { wrapper: { left: 0, top: 0, width: 2240 }, button: box(1920, 960, 240, 80) },
  },
  {
    name: 'an unknown slide size',
    actual: windowsGeometry(size(1920, 1080), size(NaN, NaN), submit),
    expected: { wrapper: { left: 0, top: 0, width: 1920 }, button: box(720, 450, 160, 40) },
  },
  {
    name: 'macOS without a submit box',
    actual: macGeometry(size(1920, 1080), size(720, 540)),
    expected: { wrapper: { left: 240, top: 0, width: 1440 }, button: box(1180, 956, 240, 64) },
  },
])('places the button with $name', ({ actual, expected }) => expect(actual).toEqual(expected))
