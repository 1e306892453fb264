/*
 * Turns a layout, drawn in its own coordinates, into the regions and background that the engine
 * mixes. The output takes its width from the requested dimensions and its proportions from the
 * layout, and the regions are scaled by the same ratio. A still picture bypasses the shapes and
 * gets one region over the whole output.
 */
import { LiveCanvasLayout, VideoShapeType } from '@/shared/constants'
import type { Dimensions, MixPushConfig, MixRegion } from '@/shared/live-engine'
import type { LiveLayout } from '@/shared/records/live'
import type { DeepReadonly } from 'vue'

export type Layout = DeepReadonly<LiveLayout>

export interface CanvasSources {
  camera?: { enable: boolean }
  screen?: { enable: boolean }
  dimensions?: Dimensions
}

const defaultBackground = [51, 51, 51] as const

/**
 * Only the requested width counts; a requested height is not read. A 1920 by 1080 layout at width
 * 1280 gives 720.
 */
function outputSize(layout: Layout, dimensions?: Dimensions): Dimensions {
  const width = dimensions?.width ?? layout.width
  return { width, height: (layout.height * width) / layout.width }
}

const fullFrame = ({ width, height }: Dimensions, isScreen: boolean): MixRegion => ({
  is_screen_sharing: isScreen,
  is_muted: false,
  layout_x: 0,
  layout_y: 0,
  layout_w: width,
  layout_h: height,
})

/** One region for each source that is on. Pictures are no regions: they are laid over the output. */
export function mixConfigOf(layout: Layout, { camera, screen, dimensions }: CanvasSources): MixPushConfig {
  const size = outputSize(layout, dimensions)
  const scaled = (length: number) => Math.trunc((length * size.width) / layout.width)
  // A source that is not given counts as off, as does a use other than screen or camera.
  const isOn = (use: VideoShapeType) =>
    use === VideoShapeType.SCREEN ? screen?.enable : use === VideoShapeType.CAMERA && camera?.enable

  const regions = layout.shapes
    .filter(({ type, use }) => type === 'shape' && isOn(use))
    .map(({ use, left, top, width, height }): MixRegion => ({
      is_screen_sharing: use === VideoShapeType.SCREEN,
      is_muted: false,
      layout_x: scaled(left),
      layout_y: scaled(top),
      layout_w: scaled(width),
      layout_h: scaled(height),
    }))
  // Without this the overlay layout would show nothing once its screen is off, as its shapes may
  // hold no camera region.
  if (regions.length === 0 && layout.name === LiveCanvasLayout.USER_OVERLAY && camera?.enable) {
    regions.push(fullFrame(size, false))
  }

  const { background } = layout
  // A background of another type, or none, falls back to the default grey.
  const color = background?.type === 'color' ? background.rgb : undefined
  return { ...size, transcoding_users: regions, background_color: color ?? defaultBackground }
}

/** A still picture takes the screen's place, over the whole output. */
export function stillPictureConfigOf(layout: Layout, dimensions?: Dimensions): MixPushConfig {
  const size = outputSize(layout, dimensions)
  return { ...size, transcoding_users: [fullFrame(size, true)], background_color: defaultBackground }
}
