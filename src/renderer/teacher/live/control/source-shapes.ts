// How the screen and the camera share the canvas. Pure functions: each returns a new layout, or its argument.
import { liveCanvasHeight, liveCanvasWidth, VideoShapeType } from '@/shared/constants'
import type { LiveLayout, LiveShape } from '@/shared/records/live'
import { builtInLayout } from '../layouts/default-layouts'
import { changeShapes } from '../layouts/layout-rules'

const { SCREEN, CAMERA } = VideoShapeType
export type SourceUse = typeof SCREEN | typeof CAMERA

const fullCanvas = { top: 0, left: 0, width: liveCanvasWidth, height: liveCanvasHeight }
/** Between the screen and the camera. Half of it to twice as much is left alone. */
const nominalGap = 10

export const shapeOf = (layout: LiveLayout | null, use: SourceUse): LiveShape | undefined =>
  layout?.shapes.find(shape => shape.use === use)

const changeShape = (layout: LiveLayout, use: SourceUse, changes: Partial<LiveShape>) =>
  changeShapes(
    layout,
    shape => shape.use === use,
    () => changes,
  )

/** While one source is off, the other fills the canvas; afterwards it returns to its place. */
export function adjustAdaptation(use: SourceUse, enable: boolean, layout: LiveLayout): LiveLayout {
  const otherUse = use === CAMERA ? SCREEN : CAMERA
  const other = shapeOf(layout, otherUse)
  if (!other || !shapeOf(layout, use)) return layout

  const remembered = { oTop: other.top, oLeft: other.left, oWidth: other.width, oHeight: other.height }
  if (!enable) return changeShape(layout, otherUse, { ...remembered, ...fullCanvas })

  const { oTop = 0, oLeft = 0, oWidth, oHeight } = other
  if (!oWidth || !oHeight) return changeShape(layout, otherUse, remembered)

  // A camera that returned to the full canvas would hide the screen. The teacher's pictures stay.
  const builtIn = builtInLayout(layout.name)
  if (builtIn && otherUse === CAMERA && oWidth === liveCanvasWidth) {
    const pictures = layout.shapes.filter(shape => shape.use === VideoShapeType.IMAGE)
    return { ...layout, shapes: [...builtIn.shapes, ...pictures] }
  }
  return changeShape(layout, otherUse, { top: oTop, left: oLeft, width: oWidth, height: oHeight })
}

/** Refits the other source beside the one that was resized. `displayAspect` is height divided by width. */
export function adjustShapes(resized: SourceUse, layout: LiveLayout, displayAspect: number): LiveLayout {
  const screen = shapeOf(layout, SCREEN)
  const camera = shapeOf(layout, CAMERA)
  if (!screen || !camera) return layout
  const gap = camera.left - (screen.left + screen.width)
  if (gap >= nominalGap / 2 && gap <= nominalGap * 2) return layout

  if (resized === SCREEN) {
    const left = screen.left + screen.width + nominalGap
    const width = layout.width - left
    return width > 0 ? changeShape(layout, CAMERA, { left, width, height: (width / 16) * 9 }) : layout
  }

  const width = camera.left - screen.left - nominalGap
  if (width <= 0) return layout
  const height = width * displayAspect
  const top = (layout.height - height) / 2
  const refitted = changeShape(layout, SCREEN, { width, height, top })
  return top + camera.height <= layout.height ? changeShape(refitted, CAMERA, { top }) : refitted
}
