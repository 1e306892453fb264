/*
 * Feeds strokes points along a horizontal line and checks the curves and widths they yield,
 * without a canvas.
 */
import { expect, it } from 'vitest'
import { Stroke } from './pen'

const at = (x: number, pressure: number) => ({ x, y: 0, pressure })

function strokeThrough(...pressures: number[]): Stroke {
  const stroke = new Stroke(at(0, pressures[0]!), 8, 'red')
  pressures.slice(1).forEach((pressure, index) => stroke.add(at(10 * (index + 1), pressure)))
  return stroke
}

it('leaves a dot of the full width for a tap', () => {
  const release = at(1, 0)
  expect(strokeThrough(0.5).add(release, { isRelease: true })).toMatchObject([
    { start: release, end: release, width: 8 },
  ])
})

it('joins curves at the midpoints, as wide as the pressure, or as before without one', () => {
  expect(strokeThrough(0.5, 0.5, 0.5, 1).curves).toMatchObject([
    { start: { x: 0 }, control: { x: 10 }, end: { x: 15 }, width: 4 },
    { start: { x: 15 }, control: { x: 20 }, end: { x: 25 }, width: 8 },
  ])
  // Pressure 0 counts as none, and with no earlier curve to copy, the line width of 8 applies.
  expect(strokeThrough(0, 0, 0).curves).toMatchObject([{ width: 8 }])
})

it('tapers when the pen is lifted quickly', () => {
  const curves = strokeThrough(0.6, 0.6, 0.6).add(at(50, 0), { isRelease: true })
  expect(curves.map(({ start }) => start.x)).toEqual(Array(15).fill(15))
  expect(curves[0]!.width).toBeCloseTo(8 * 0.58)
  expect(curves.at(-1)!.width).toBeCloseTo(8 * 0.02)
})
