/*
 * Defines the three built-in layouts: the screen alone, screen and camera side by side, and the
 * camera over a corner of the screen. `region` makes the shapes, and `remembered` adds the
 * position to return to in the two layouts that have a camera. `builtInLayout` hands out copies by
 * name.
 */
import { liveCanvasHeight, liveCanvasWidth, VideoShapeType } from '@/shared/constants'
import type { LiveLayout, LiveRect, LiveShape } from '@/shared/records/live'

const { SCREEN, CAMERA } = VideoShapeType

function region(id: string, use: VideoShapeType, rect: LiveRect): LiveShape {
  // The camera lies above the screen. In `layout3` they overlap: the camera starts at 1366, the
  // screen ends at 1581.
  const zOrder = use === SCREEN ? 1 : 2
  return { id, type: 'shape', use, enable: true, delete: false, fill: 'transparent', zOrder, ...rect }
}

/** A region returns to this position after it has filled the canvas. */
const remembered = (shape: LiveShape): LiveShape => ({
  ...shape,
  oLeft: shape.left,
  oTop: shape.top,
  oWidth: shape.width,
  oHeight: shape.height,
})

const canvas = { hasChange: false, width: liveCanvasWidth, height: liveCanvasHeight }

/**
 * In `layout2` the screen ends at 1360 and the camera starts 16 further on, at 1376, ending
 * exactly at 1920. In `layout3` the camera ends at 1910 and 1070, which leaves 10 to the right and
 * bottom edges of 1920 by 1080.
 */
const layout: Record<1 | 2 | 3, LiveLayout> = {
  1: {
    ...canvas,
    id: 10001,
    title: '经典录屏',
    name: 'layout1',
    index: 1,
    shapes: [region('shape00001', SCREEN, { left: 0, top: 0, width: 1920, height: 1080 })],
    background: { type: 'color', rgb: [32, 32, 34] },
  },
  2: {
    ...canvas,
    id: 10002,
    title: '自定义',
    name: 'layout2',
    index: 2,
    shapes: [
      remembered(region('shape00003', SCREEN, { left: 0, top: 157, width: 1360, height: 765 })),
      remembered(region('shape00002', CAMERA, { left: 1376, top: 157, width: 544, height: 306 })),
    ],
    background: { type: 'color', rgb: [32, 32, 34] },
  },
  3: {
    ...canvas,
    id: 10003,
    title: '自定义',
    name: 'layout3',
    index: 3,
    shapes: [
      remembered(region('shape00005', SCREEN, { left: 0, top: 0, width: 1581, height: 890 })),
      remembered(region('shape00006', CAMERA, { left: 1366, top: 764, width: 544, height: 306 })),
    ],
    background: { type: 'color', rgb: [51, 51, 51] },
  },
}

/** The template for when the service has none. Don't change its layouts: take a copy with `builtInLayout`. */
export const defaultLiveLayouts = { id: 1001, videoQuality: 1, videoAutoHidden: true, layout }

export function builtInLayout(name: string): LiveLayout | undefined {
  // An unknown name gives undefined, which `structuredClone` passes through.
  return structuredClone(Object.values(layout).find(one => one.name === name))
}
