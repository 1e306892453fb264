/*
 * Checks the crop rectangle's arithmetic with fixed numbers. The functions are chained as a drag
 * needs them: `spanned`, `moved` and `resized` can give a rectangle that is too small or reaches
 * off the display, and `clipped` and `fitted` then correct it.
 */
import { expect, it } from 'vitest'
import { checkToolVisible, clipped, fitted, moved, resized, spanned, type Direction } from './geometry'

const display = { width: 1000, height: 800 }
const rectOf = ([left = 0, top = 0, width = 0, height = 0]: number[]) => ({ left, top, width, height })
const selected = rectOf([100, 100, 200, 50])

it.for([
  { name: 'to the upper left', from: [300, 300], to: [100, 200], expected: [100, 200, 200, 100] },
  { name: 'too narrow', from: [300, 300], to: [303, 350], expected: [300, 300, 10, 50] },
  { name: 'on to the next display', from: [900, 300], to: [1400, 350], expected: [900, 300, 100, 50] },
  { name: 'too small, in the corner', from: [998, 798], to: [999, 799], expected: [990, 790, 10, 10] },
])('selects $name', ({ from, to, expected }) => {
  const point = ([x = 0, y = 0]: number[]) => ({ x, y })
  expect(fitted(spanned(point(from), point(to), display), display, 10)).toEqual(rectOf(expected))
})

// West by 5000 goes furthest: the left edge lands at 5100 with a width of -4800, then `fitted`
// raises the width to 20 and pulls the edge back to 980.
it.for<[Direction, number, number, number[]]>([
  ['east', 30, 99, [100, 100, 230, 50]],
  ['north', 99, -30, [100, 70, 200, 80]],
  ['north-west', -500, -500, [0, 0, 300, 150]],
  ['south-east', 5000, 5000, [100, 100, 900, 700]],
  ['south-west', 195, 0, [295, 100, 20, 50]],
  ['west', 5000, 0, [980, 100, 20, 50]],
])('resizes %s by %i, %i', ([direction, x, y, expected]) => {
  const result = fitted(clipped(resized(selected, direction, { x, y }), display), display, 20)
  expect(result).toEqual(rectOf(expected))
})

it('keeps a moved rectangle wholly on the display', () => {
  // Left goes from 1000 back to 800 and top from -5 to 0, while the size stays.
  expect(fitted(moved(selected, { x: 900, y: -105 }), display)).toEqual(rectOf([800, 0, 200, 50]))
})

// In the last case right-aligning would put the bar at -230, so it starts at 0 instead, and its
// top is 800 - 5 - 80 = 715.
it.for([
  { name: 'below the rectangle', rect: { left: 400, top: 100, width: 300, height: 200 }, at: [450, 310] },
  { name: 'inside a low one', rect: { left: 400, top: 500, width: 300, height: 250 }, at: [450, 505] },
  { name: 'on the display, in its corner', rect: { left: 0, top: 780, width: 20, height: 20 }, at: [0, 715] },
])('places the tool bar $name', ({ rect, at }) => {
  const { x, y } = checkToolVisible(rect, { width: 250, height: 80 }, { width: 1200, height: 800 })
  expect([rect.left + x, rect.top + y]).toEqual(at)
})
