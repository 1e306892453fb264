/*
 * Table tests for how the layouts are built from stored ones, a template and the display's shape,
 * and for the arithmetic that fits pictures and places them as watermarks. The layout cases look
 * only at the custom layout's two regions, screen first and camera second.
 */
import type { LiveLayout, LiveShape } from '@/shared/records/live'
import { expect, it } from 'vitest'
import { builtInLayout } from './default-layouts'
import { buildLayouts } from './layout-rules'
import { fitPicture, watermarkGeometry } from './picture-geometry'

function custom(camera: Partial<LiveShape> = {}, fields: Partial<LiveLayout> = {}): LiveLayout {
  // A fresh copy each time, so changing its camera, the second shape, can't leak into other cases.
  const layout = builtInLayout('layout2')!
  Object.assign(layout.shapes[1]!, camera)
  return { ...layout, ...fields }
}

const fullCamera = { left: 0, top: 0, width: 1915, height: 1078 }

// `displayAspect` is height divided by width. At 0.625 the screen region, 1360 wide, becomes 850
// high and is centred at (1080 - 850) / 2 = 115. At 1.78 it would exceed the canvas, so it is held
// to 1080. The flatter 0.42 leaves the built-in 765 as it is.
it.for([
  { name: 'a 16:10 display', displayAspect: 0.625, screen: { top: 115, height: 850 } },
  { name: 'a wide display', displayAspect: 0.42, screen: { top: 157, height: 765 } },
  { name: 'a portrait display', displayAspect: 1.78, screen: { top: 0, height: 1080 } },
  {
    name: 'fitted before',
    displayAspect: 0.625,
    stored: [custom({}, { hasChange: true })],
    screen: { top: 157 },
  },
  { name: 'only a template', template: { 2: custom({ left: 1 }) }, camera: { left: 1 } },
  {
    name: 'local edits',
    template: { 2: custom({ left: 1 }) },
    stored: [undefined, custom({ left: 2 })],
    camera: { left: 2 },
  },
  { name: 'a template without id', template: { 2: custom({ left: 1 }, { id: 0 }) }, camera: { left: 1376 } },
  { name: 'a camera left at full size', stored: [custom(fullCamera)], camera: { left: 1376, width: 544 } },
  {
    name: 'the same with the screen off',
    stored: [custom(fullCamera)],
    isScreenOn: false,
    camera: fullCamera,
  },
])('builds the custom layout: $name', ({ screen = {}, camera = {}, ...sources }) => {
  // The case's own fields come last and replace these defaults; 0.5625 is 9 / 16, which fits the
  // built-in region.
  const layouts = buildLayouts({ stored: [], displayAspect: 0.5625, isScreenOn: true, ...sources })
  expect(layouts).toMatchObject([1, 2, 3].map(index => ({ name: `layout${index}`, hasChange: true })))
  expect(layouts[1]!.shapes).toMatchObject([screen, camera])
})

// A picture that is too large ends one pixel short of the canvas: 3840 becomes 1919, and 1080 *
// 1919 / 3840 is 539.71875. One that fits exactly keeps its size.
it.for([
  { natural: [3840, 1080], fitted: [1919, 539.71875] },
  { natural: [1000, 2000], fitted: [539.5, 1079] },
  { natural: [1920, 1080], fitted: [1920, 1080] },
])('fits a picture of $natural', ({ natural: [width = 0, height = 0], fitted }) => {
  const shape = fitPicture({ width, height }, { width: 1920, height: 1080 })
  expect([shape.width, shape.height, shape.oWidth, shape.oHeight]).toEqual([...fitted, width, height])
})

// `x` and `y` are shares of the free space: 1520 / (1920 - 400) is 1, and 440 / (1080 - 200) is
// 0.5. An output 960 wide halves the scale. The enlarged picture would come to 4 * 0.5 = 2, but 1
// is expected.
it.for([
  { name: 'at the right edge', shape: { left: 1520, top: 440 }, laid: { x: 1, y: 0.5, scale: 0.5 } },
  { name: 'in a frame that is too wide', shape: { width: 1920 }, laid: { x: 0, y: 0, scale: 0.5 } },
  { name: 'enlarged', shape: { width: 1600, height: 800 }, laid: { x: 0, y: 0, scale: 1 } },
  { name: 'outside the canvas', shape: { left: -1 }, laid: undefined },
])('lays a picture $name', ({ shape, laid }) => {
  const picture = { left: 0, top: 0, width: 400, height: 200, oWidth: 400, oHeight: 200, ...shape }
  expect(watermarkGeometry(picture as LiveShape, 960)).toEqual(laid)
})
