import { AssistantLayout } from '@/shared/ai-constants'
import type { Display, Rectangle } from '@/shell'

export const panelWidth = 368
/** Above the panel, while the presentation lies behind it. */
const topOffset = 120

export const toolbarSize = { width: 84, height: 35 }

type Area = Pick<Display, 'bounds' | 'workArea' | 'scaleFactor'>

export interface Edges {
  left: number
  top: number
  right: number
  bottom: number
}

/** The displays as the add-in sees them, in physical pixels. */
export type AddinScreen = { primary: boolean; bounds: Pick<Edges, 'left' | 'top'> }

/** The assistant is at the right edge. */
export function panelBounds({ x, y, width, height }: Rectangle, layout: AssistantLayout): Rectangle {
  const offset = layout === AssistantLayout.INSERT ? topOffset : 0
  return { x: x + width - panelWidth, y: y + offset, width: panelWidth, height: height - offset }
}

/**
 * Where the add-in is to put the presentation's window: on the assistant's display, and beside it in the layout
 * "LEFT_RIGHT". The presentation program counts in the primary display's scale, so other displays are converted.
 */
export function presentationBounds(
  panel: Area,
  primary: Area,
  layout: AssistantLayout,
  addinScreens: AddinScreen[] = [],
): Rectangle {
  const isPrimary = panel.bounds.x === primary.bounds.x && panel.bounds.y === primary.bounds.y
  const { column, ...area } = isPrimary
    ? { ...scaled(primary.workArea, primary.scaleFactor), column: panelWidth * primary.scaleFactor }
    : externalArea(panel, primary, addinScreens)
  const taken = layout === AssistantLayout.LEFT_RIGHT ? Math.trunc(column) : 0
  return { ...area, width: area.width - taken }
}

function scaled({ x, y, width, height }: Rectangle, factor: number): Rectangle {
  const [left, top, w, h] = [x, y, width, height].map(length => Math.trunc(length * factor))
  return { x: left!, y: top!, width: w!, height: h! }
}

function externalArea(panel: Area, primary: Area, addinScreens: AddinScreen[]) {
  const { bounds, workArea, scaleFactor } = panel
  const area = { ...bounds, column: panelWidth * primary.scaleFactor }
  const areBothScaled = primary.scaleFactor !== 1 && scaleFactor !== 1
  if (areBothScaled) {
    const { width, height } = scaled(workArea, primary.scaleFactor)
    Object.assign(area, { width, height })
  }
  const origin = addinScreens.find(({ primary, bounds: { left, top } }) => !primary && (left || top))?.bounds
  return { ...area, ...(origin ? { x: origin.left, y: origin.top } : externalOrigin(panel, primary)) }
}

/** The origin in physical pixels, by the side of the primary display on which this one lies. */
function externalOrigin({ bounds, scaleFactor }: Area, primary: Area): Pick<Rectangle, 'x' | 'y'> {
  const { width, height } = bounds
  const ownPixels = (length: number) => Math.trunc(length * scaleFactor)
  const mainPixels = (length: number) => Math.trunc(length * primary.scaleFactor)
  let { x, y } = bounds
  const isRight = x === primary.bounds.width
  const isLeft = x + width === 0
  if (isRight) x = mainPixels(primary.bounds.width)
  if (isLeft) x = -ownPixels(width)
  if ((isRight || isLeft) && y !== 0) y = mainPixels(bounds.y) + height - mainPixels(height)

  const isAbove = y + height === 0
  const isBelow = y === primary.bounds.height
  if (isAbove) y = -ownPixels(height)
  if (isBelow) y = mainPixels(primary.bounds.height)
  if ((isAbove || isBelow) && x !== 0) x = ownPixels(bounds.x)
  return { x, y }
}

/** To the right of the selected shapes, or on the other side where the display ends. */
export function toolbarPosition({ left, top, right, bottom }: Edges, workArea: Rectangle) {
  const { width, height } = toolbarSize
  return {
    x: right + width > workArea.x + workArea.width ? left - width : right,
    y: top + height > workArea.y + workArea.height ? bottom - height : top,
  }
}
