/*
 * Checks how the screen and the camera share a 1920 by 1080 canvas: one fills it while the other
 * is off, returns to its place afterwards, and is refitted when the gap between them leaves the
 * accepted range. The cases start from copies of the built-in `layout2` shapes with a few fields
 * overridden.
 */
import type { LiveLayout, LiveShape } from '@/shared/records/live'
import { expect, it } from 'vitest'
import { builtInLayout } from '../layouts/default-layouts'
import { adjustAdaptation, adjustShapes, shapeOf, type SourceUse } from './source-shapes'

function layoutWith(changes: Partial<Record<SourceUse, Partial<LiveShape>>>): LiveLayout {
  const layout = builtInLayout('layout2')!
  return { ...layout, shapes: layout.shapes.map(shape => ({ ...shape, ...changes[shape.use as SourceUse] })) }
}

function placeOf(layout: LiveLayout, use: SourceUse) {
  const { left, top, width, height } = shapeOf(layout, use)!
  return [left, top, width, height]
}

it.for([
  { off: 'video', other: 'screen' },
  { off: 'screen', other: 'video' },
] as const)('lets the $other fill the canvas while the $off is off', ({ off, other }) => {
  const moved = layoutWith({ [other]: { left: 40, top: 30, width: 800, height: 450 } })
  const filled = adjustAdaptation(off, false, moved)
  expect(placeOf(filled, other)).toEqual([0, 0, 1920, 1080])
  // Works on the filled layout, since the place to return to is remembered on the shape itself.
  expect(placeOf(adjustAdaptation(off, true, filled), other)).toEqual([40, 30, 800, 450])
})

it('takes the built-in places when the camera would hide the screen, and keeps the pictures', () => {
  const layout = layoutWith({ video: { oLeft: 0, oTop: 0, oWidth: 1920, oHeight: 1080 } })
  layout.shapes.push({ ...layout.shapes[0]!, id: 'picture', type: 'image', use: 'image' })
  const restored = adjustAdaptation('screen', true, layout)
  expect(placeOf(restored, 'video')).toEqual([1376, 157, 544, 306])
  expect(restored.shapes.at(-1)?.id).toBe('picture')
})

it.for([
  { gap: 5, resized: 'video', screen: [0, 157, 1360, 765], video: [1365, 157, 544, 306] },
  { gap: 20, resized: 'screen', screen: [0, 157, 1360, 765], video: [1380, 157, 544, 306] },
  { gap: 4, resized: 'video', screen: [0, 201.5, 1354, 677], video: [1364, 201.5, 544, 306] },
  { gap: 21, resized: 'screen', screen: [0, 157, 1360, 765], video: [1370, 157, 550, 309.375] },
  { gap: -1360, resized: 'video', screen: [0, 157, 1360, 765], video: [0, 157, 544, 306] },
] as const)('a gap of $gap after the $resized was resized', ({ gap, resized, screen, video }) => {
  // The screen's right edge is at 1360, so `gap` sets the camera's left. Gaps of 5 and 20 are the
  // accepted limits. At 4 the screen becomes 1364 - 10 = 1354 wide and 677 high, with top (1080 -
  // 677) / 2 = 201.5. At 21 the camera becomes 1920 - 1370 = 550 wide. At -1360 the screen's width
  // would be -10, so nothing changes.
  const layout = adjustShapes(resized, layoutWith({ video: { left: 1360 + gap } }), 0.5)
  expect([placeOf(layout, 'screen'), placeOf(layout, 'video')]).toEqual([screen, video])
})
