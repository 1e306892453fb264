/*
 * Checks how layouts of 1920 by 1080 become mix regions, and how pictures are placed within them.
 * The region cases pass a layout and its sources through `mixConfigOf` and flatten each region to
 * one line of text. The later cases check the background colour and the geometry helpers with
 * worked numbers.
 */
import type { LiveLayout, LiveShape } from '@/shared/records/live'
import { expect, it } from 'vitest'
import { mixConfigOf } from './mix-config'
import { cropped, fitted, watermarkBox } from './video/mix-geometry'

const shape = (use: LiveShape['use'], left: number, top: number, width: number, height: number) =>
  ({ type: use === 'image' ? 'image' : 'shape', use, left, top, width, height }) as LiveShape

const layout = (name: LiveLayout['name'], ...shapes: LiveShape[]) =>
  ({ name, width: 1920, height: 1080, shapes, background: { type: 'color', rgb: [1, 2, 3] } }) as LiveLayout

const overlay = layout('layout1', shape('screen', 0, 0, 1920, 1080))
/**
 * At a width of 960 lengths are halved and cut, not rounded: the top of 157 gives 78 and the
 * height of 765 gives 382. The image shape must yield no region.
 */
const custom = layout(
  'layout2',
  shape('screen', 0, 157, 1360, 765),
  shape('video', 1376, 157, 544, 306),
  shape('image', 10, 10, 100, 100),
)
const [on, off] = [{ enable: true }, { enable: false }]
const smooth = { width: 960, height: 540 }

it.each([
  [
    'both sources',
    custom,
    { screen: on, camera: on, dimensions: smooth },
    ['screen 0 78 680 382', 'camera 688 78 272 153'],
  ],
  [
    'no camera, at two thirds',
    custom,
    { screen: on, camera: off, dimensions: { width: 1280, height: 720 } },
    ['screen 0 104 906 510'],
  ],
  [
    'the camera in place of the screen',
    overlay,
    { screen: off, camera: on, dimensions: smooth },
    ['camera 0 0 960 540'],
  ],
  ['no sources given', custom, {}, []],
])('regions for %s', (_name, layout, sources, expected) => {
  const regions = mixConfigOf(layout, sources).transcoding_users.map(each =>
    [
      each.is_screen_sharing ? 'screen' : 'camera',
      each.layout_x,
      each.layout_y,
      each.layout_w,
      each.layout_h,
    ].join(' '),
  )
  expect(regions).toEqual(expected)
})

it('takes the colour of the background, unless that is a picture', () => {
  expect(mixConfigOf(custom, { dimensions: smooth })).toMatchObject({
    ...smooth,
    background_color: [1, 2, 3],
  })
  // The spread keeps `rgb`, so this shows that the type alone decides whether the colour is used.
  const background = { ...custom.background, type: 'image' } as const
  expect(mixConfigOf({ ...custom, background }, {}).background_color).toEqual([51, 51, 51])
})

it('shows all of a screen, fills a region with the camera, and moves a watermark within the free range', () => {
  const region = { x: 100, y: 0, width: 400, height: 400 }
  // The width limits the scale to a quarter. The 175 free rows are split, and 87.5 is expected as
  // 88.
  expect(fitted({ width: 1600, height: 900 }, region)).toEqual({ x: 100, y: 88, width: 400, height: 225 })
  expect(cropped({ width: 640, height: 360 }, region)).toEqual({ x: 140, y: 0, width: 360, height: 360 })
  // At half size the mark is 100 by 40, which leaves 860 by 500 free: 1 × 860 and 0.5 × 500.
  const box = watermarkBox({ width: 200, height: 80 }, { x: 1, y: 0.5, scale: 0.5 }, smooth)
  expect(box).toEqual({ x: 860, y: 250, width: 100, height: 40 })
})
