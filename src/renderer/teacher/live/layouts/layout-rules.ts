// Pure functions: each returns a new layout, or its argument if nothing changes.
import { LiveCanvasLayout, ShapeTypes, VideoShapeType } from '@/shared/constants'
import type { LiveLayout, LiveShape } from '@/shared/records/live'
import { cloneFnJSON } from '@vueuse/core'
import { defaultLiveLayouts } from './default-layouts'
import { isLocalPicture } from './local-pictures'

const { SCREEN, CAMERA } = VideoShapeType

/** A camera that is within so many pixels of the canvas's size counts as filling it. */
const fillTolerance = 10

export const isPicture = (shape: LiveShape): boolean => shape.type === ShapeTypes.IMAGE

export function changeShapes(
  layout: LiveLayout,
  matches: (shape: LiveShape) => boolean,
  changes: (shape: LiveShape) => Partial<LiveShape>,
): LiveLayout {
  if (!layout.shapes.some(matches)) return layout
  const shapes = layout.shapes.map(shape => (matches(shape) ? { ...shape, ...changes(shape) } : shape))
  return { ...layout, shapes }
}

/** In the first layout the screen always fills the canvas. */
export function correctionLayoutData(layout: LiveLayout): LiveLayout {
  if (layout.name !== LiveCanvasLayout.USER_OVERLAY) return layout
  const { width, height } = layout
  return changeShapes(
    layout,
    shape => shape.use === SCREEN,
    () => ({ left: 0, top: 0, width, height }),
  )
}

/** Repairs a custom layout that was stored while the screen was off and the camera filled the canvas. */
export function correctionCustomLayoutData(layout: LiveLayout, isScreenOn: boolean): LiveLayout {
  if (layout.name !== LiveCanvasLayout.CUSTOM || !isScreenOn) return layout
  const fillsCanvas = ({ width, height }: LiveShape) =>
    Math.abs(layout.width - width) < fillTolerance && Math.abs(layout.height - height) < fillTolerance
  return changeShapes(
    layout,
    shape => shape.use === CAMERA && fillsCanvas(shape),
    ({ oTop = 0, oLeft = 0, oWidth, oHeight }) =>
      oWidth && oHeight ? { top: oTop, left: oLeft, width: oWidth, height: oHeight } : {},
  )
}

/** Gives the custom layout's screen the shape of a display that is taller than 16:9, once. */
function fitToDisplay(layout: LiveLayout, displayAspect: number): LiveLayout {
  if (layout.hasChange) return layout
  const needsFit = layout.name === LiveCanvasLayout.CUSTOM && displayAspect > layout.height / layout.width
  return changeShapes(
    { ...layout, hasChange: true },
    shape => needsFit && shape.use === SCREEN,
    ({ width }) => {
      const height = Math.min(width * displayAspect, layout.height) // a portrait display would overflow
      return { height, top: (layout.height - height) / 2 }
    },
  )
}

interface LayoutSources {
  /** The service's layouts, by index. */
  template?: Partial<Record<string, LiveLayout>> | null
  /** The user's own edits on this computer, which take precedence. */
  stored: (LiveLayout | undefined)[]
  /** Height divided by width. */
  displayAspect: number
  isScreenOn: boolean
}

/** The three layouts, in the order of their `index`. */
export function buildLayouts({ template, stored, displayAspect, isScreenOn }: LayoutSources): LiveLayout[] {
  const isUsable = (layout?: LiveLayout) => Boolean(layout?.id) && Array.isArray(layout?.shapes)
  return Object.values(defaultLiveLayouts.layout).map(builtIn => {
    const candidates = [stored.findLast(layout => layout?.index === builtIn.index), template?.[builtIn.index]]
    const layout = cleanLayout(candidates.find(isUsable) ?? builtIn)
    return correctionCustomLayoutData(fitToDisplay(layout, displayAspect), isScreenOn)
  })
}

/** A deep copy without what is valid in this window only: the lesson's logo, local pictures and watermark ids. */
export function cleanLayout(layout: LiveLayout): LiveLayout {
  const copy = withoutWatermarkIds(cloneFnJSON(layout))
  return { ...copy, shapes: copy.shapes.filter(shape => !shape.isLogo && !isLocalPicture(shape.src)) }
}

export function withoutWatermarkIds(layout: LiveLayout): LiveLayout {
  const cleared = changeShapes(layout, isPicture, () => ({ watermarkId: 0 }))
  if (layout.background?.type !== 'image') return cleared
  return { ...cleared, background: { ...layout.background, watermarkId: 0 } }
}
