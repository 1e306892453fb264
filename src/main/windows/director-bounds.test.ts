/*
 * Checks the lesson window's placement beside the strip and on an external display, with and
 * without a title bar.
 */
import { expect, it } from 'vitest'
import { lessonBounds } from './director-bounds'

const box = ([x = 0, y = 0, width = 0, height = 0]: number[]) => ({ x, y, width, height })
const usual = [0, 0, 1920, 1040]

// In the centred case 1080 + 23 exceeds 1080, so the height is 1057, the width floor(1057 /
// 0.5625) = 1879, and the indent floor(41 / 2) = 20.
it.each([
  ['beside the strip', usual, undefined, 0, [356, 0, 1564, 879]],
  ['beside the strip on a wide, low display', [0, 25, 3440, 1400], undefined, 23, [356, 25, 2448, 1377]],
  ['on an external display', usual, [1920, 0, 1920, 1080], 0, [1921, 1, 1920, 1080]],
  ['centred there when the title bar does not fit', usual, [1920, 0, 1920, 1080], 23, [1941, 1, 1879, 1057]],
  ['on a 4:3 projector to the left', usual, [-1024, 0, 1024, 768], 23, [-1023, 1, 1024, 599]],
])('places the lesson window %s', (_name, workArea, external, titleBar, expected) => {
  // An undefined external has to bypass box, which cannot destructure it.
  expect(lessonBounds(box(workArea), external && box(external), titleBar)).toEqual(box(expected))
})
