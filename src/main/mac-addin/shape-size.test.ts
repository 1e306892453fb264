/*
 * Runs `checkShapeSize` with a stubbed measurement and compares position as well as size, since
 * resizing about the centre moves the edges.
 */
import { expect, it } from 'vitest'
import { checkShapeSize } from './shape-size'

// The level line's height 0 is below 4 * 3, so it becomes 12 with Top 4. The picture then gives 10
// * 100 / 100 = 10, and Top 5.
it.for([
  { name: 'an ordinary shape', shape: [10, 10, 50, 40], picture: [500, 400], box: [10, 10, 50, 40] },
  // Its weight counts as 2: 6 wide at first, then as wide as the picture at this height.
  { name: 'an upright line', shape: [10, 10, 1, 100], line: 1, picture: [20, 200], box: [10, 5.5, 10, 100] },
  { name: 'a level line', shape: [10, 10, 100, 0], line: 3, picture: [100, 10], box: [5, 10, 100, 10] },
  { name: 'a dot', shape: [10, 10, 0, 0], picture: [4, 2], box: [9, 8, 4, 2] },
  { name: 'a dot without a picture', shape: [10, 10, 0, 0], box: [10, 10, 0, 0] },
])('gives $name room for its picture', async ({ shape, line, picture, box }) => {
  const [Top, Left, Width, Height] = shape as [number, number, number, number]
  const [width = 0, height = 0] = picture ?? []
  // Left out, the weight is 0, whereas any `Line` counts as at least 2.
  const Line = line ? { Line: { Weight: line } } : {}
  const sized = await checkShapeSize({ Top, Left, Width, Height, ...Line }, async () => ({ width, height }))
  expect([sized.Top, sized.Left, sized.Width, sized.Height]).toEqual(box)
})
