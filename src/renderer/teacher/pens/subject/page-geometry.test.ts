/*
 * Checks the two halves of the page geometry with worked numbers: which strokes of a log are still
 * visible, and how the box around some writing is scaled and centred in a board of 500 by 400.
 */
import { PaperSize } from '@/shared/constants'
import type { StrokeEntry } from '@/shared/records/pens'
import { expect, it } from 'vitest'
import { frameWriting, strokesOn } from './page-geometry'

it('shows what was written on a page since it was last cleared, five pen units to the pixel', () => {
  // Without an `x` the entry is a clear.
  const entry = (pageSerial: string, x?: number): StrokeEntry => ({
    action: x ? 'write' : 'clear',
    pageSerial,
    coords: x ? [{ x, y: 500 }] : [],
    dt: 0,
    duration: 0,
  })
  // Page a's first stroke falls to the clear after it, and 500 pen units become 100 pixels. Page b
  // ends with a clear, so nothing is left.
  const log = [entry('a', 5), entry('a'), entry('a', 500), entry('b', 10), entry('b')]
  expect([strokesOn('a', log), strokesOn('b', log)]).toEqual([[[{ x: 100, y: 100 }]], []])
})

// The margin is a fifth of each side: 200 by 100 grows to 280 by 140, and the width limits the
// scale to 500 / 280. The whole page gets no margin, because the span is held within the page.
it.each([
  { name: 'a wide box', box: [100, 100, 300, 200], scale: 500 / 280, centre: [200, 150] },
  { name: 'a nearly square box, uncut', box: [400, 400, 620, 600], scale: 400 / 280, centre: [510, 500] },
  { name: 'a small box, at most 3 times', box: [100, 100, 110, 110], scale: 3, centre: [105, 105] },
  { name: 'the whole page', box: [0, 0, 1120, 1584], scale: 400 / 1584, centre: [560, 792] },
  { name: 'no single point', box: [100, 100, 100, 100] },
])('frames $name', ({ box: [left = 0, top = 0, right = 0, bottom = 0], scale, centre }) => {
  const corners = [
    { x: left, y: top },
    { x: right, y: bottom },
  ]
  expect(frameWriting(corners, PaperSize, { width: 500, height: 400 })).toEqual(
    centre && {
      scale: expect.closeTo(scale),
      x: expect.closeTo((560 - centre[0]!) * scale),
      y: expect.closeTo((792 - centre[1]!) * scale),
    },
  )
})
