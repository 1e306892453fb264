/*
 * Checks the layout with plain rectangles; the companion's bounds are passed on to
 * commandListBounds, because the commands are placed from them.
 */
import { expect, it } from 'vitest'
import { commandListBounds, companionBounds, foldedCompanionBounds, taskListBounds } from './companion-bounds'

const rectangle = (x: number, y: number, width: number, height: number) => ({ x, y, width, height })

it('the companion and the study tasks are at the right side, the commands beside the companion', () => {
  const area = rectangle(0, 0, 1920, 1040)
  const companion = companionBounds(area)
  // The margins leave 1040 - 40 - 56 = 944 of height, floor(944 * 0.7988) = 754 of width, and x =
  // 1920 - 754 - 24 = 1142.
  expect(companion).toEqual(rectangle(1142, 40, 754, 944))
  expect(foldedCompanionBounds(area)).toEqual(rectangle(1919, 0, 1, 1))
  expect(taskListBounds(area)).toEqual(rectangle(1249, 40, 647, 944))
  expect(commandListBounds(companion, area)).toEqual({ bounds: rectangle(487, 40, 647, 944) })
})

it('without room at its left, the companion moves aside, and gets narrower if it must', () => {
  const area = rectangle(0, 0, 1000, 728)
  // The companion would start at 472, and 472 - 480 - 8 = -16 lies outside the area. As 504 + 480
  // = 984 fits into 1000, it keeps its width.
  expect(commandListBounds(companionBounds(area), area)).toEqual({
    bounds: rectangle(0, 40, 480, 632),
    moved: rectangle(488, 40, 504, 632),
  })
  // Here 984 exceeds 900, so the companion shrinks to 900 - 488 - 24 = 388. The area starts at
  // 1920 to prove that positions count from its own left edge.
  const narrow = rectangle(1920, 0, 900, 728)
  expect(commandListBounds(companionBounds(narrow), narrow)).toEqual({
    bounds: rectangle(1920, 40, 480, 632),
    moved: rectangle(2408, 40, 388, 632),
  })
})
