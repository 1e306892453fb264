/*
 * Checks that the tighter side sets the scale, the other side is centred, and a zero width gives
 * undefined.
 */
import { expect, it } from 'vitest'
import { zoomSlide } from './slide-media'

it.for([
  [960, 540, 1920, 1200, { scaleRate: 2, offset: { x: 0, y: 60 } }],
  [1024, 768, 1920, 1080, { scaleRate: 1.40625, offset: { x: 240, y: 0 } }],
  [0, 540, 1920, 1080, undefined],
] as const)('fits a deck of %i × %i to %i × %i', ([width, height, W, H, zoom]) =>
  expect(zoomSlide({ width, height }, { width: W, height: H })).toEqual(zoom),
)
