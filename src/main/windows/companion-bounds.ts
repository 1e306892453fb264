import type { Rectangle } from '@/shell'

const margin = { top: 40, bottom: 56, right: 24 }
const gap = 8

/** Folded, the companion is one pixel, because the page of a hidden window can lose its microphone. */
const foldedSize = { width: 1, height: 1 }

/** The shape of each window: its width for a height. */
const companionWidth = (height: number) => Math.floor(height * 0.7988)
const instructionWidth = (height: number) => Math.max(480, Math.floor(height * 0.6857))

function atRightSide(area: Rectangle, widthFor: (height: number) => number): Rectangle {
  const height = area.height - margin.top - margin.bottom
  const width = widthFor(height)
  return { x: area.x + area.width - width - margin.right, y: area.y + margin.top, width, height }
}

export const companionBounds = (area: Rectangle): Rectangle => atRightSide(area, companionWidth)

export const foldedCompanionBounds = (area: Rectangle): Rectangle => ({
  x: area.x + area.width - foldedSize.width,
  y: area.y,
  ...foldedSize,
})

export const taskListBounds = (area: Rectangle): Rectangle => atRightSide(area, instructionWidth)

/** Left of the companion, as high as that. `moved` is the companion's new place if there was no room. */
export function commandListBounds(
  companion: Rectangle,
  area: Rectangle,
): { bounds: Rectangle; moved?: Rectangle } {
  const { y, height } = companion
  const width = instructionWidth(height)
  const x = companion.x - width - gap
  if (x >= area.x) return { bounds: { x, y, width, height } }
  const taken = width + gap
  const fits = companion.width + width <= area.width
  return {
    bounds: { x: area.x, y, width, height },
    moved: {
      x: area.x + taken,
      y,
      width: fits ? companion.width : area.width - taken - margin.right,
      height,
    },
  }
}
