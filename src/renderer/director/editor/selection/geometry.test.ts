/*
 * Checks the box that `resized` returns for several anchors and pointer offsets.
 */
import { expect, it } from 'vitest'
import { resized, type Anchor } from './geometry'

// In the last row the width stops at 1, so left becomes 100 + 400 - 1 = 499; top likewise becomes
// 200 + 300 - 1.
it.for<[Anchor, [number, number], number[]]>([
  ['east', [10, 20], [100, 200, 410, 300]],
  ['north', [10, 20], [100, 220, 400, 280]],
  ['north-west', [10, 10], [110, 210, 390, 290]],
  ['south-west', [-10, 0.5], [90, 200, 410, 300.5]],
  ['south-east', [100, -50], [100, 200, 500, 250]],
  // Dragged past the opposite corner, which stays.
  ['north-west', [900, 900], [499, 499, 1, 1]],
])('%s dragged by %j', ([anchor, [offsetX, offsetY], [left, top, width, height]]) => {
  const box = { left: 100, top: 200, width: 400, height: 300 }
  expect(resized(box, anchor, { offsetX, offsetY })).toEqual({ left, top, width, height })
})
