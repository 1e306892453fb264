/*
 * Checks the assistant's geometry with plain display objects, so no real screen is needed. The
 * panel and toolbar cases stay in the display's own units, while the presentation cases expect
 * converted pixels, each tried in both layouts.
 */
import { AssistantLayout } from '@/shared/ai-constants'
import { describe, expect, it, vi } from 'vitest'
import { panelBounds, presentationBounds, toolbarPosition } from './assistant-bounds'

vi.mock('@/shell', () => ({}))

const { INSERT, LEFT_RIGHT } = AssistantLayout
const taskbar = 40
/**
 * The taskbar shortens only the work area: a height of 720 leaves 680.
 */
const display = (x: number, y: number, width: number, height: number, scaleFactor = 1) => ({
  bounds: { x, y, width, height },
  workArea: { x, y, width, height: height - taskbar },
  scaleFactor,
})
const main = display(0, 0, 1920, 1080)
const scaledMain = display(0, 0, 1280, 720, 1.5)
/**
 * Only the second entry can supply an origin, because the lookup skips the primary display and any
 * origin at 0, 0.
 */
const screens = [
  { primary: true, bounds: { left: 0, top: 0 } },
  { primary: false, bounds: { left: -2560, top: 60 } },
]

describe('the assistant beside the presentation', () => {
  it('stands at the right edge, below the ribbon unless the presentation makes room', () => {
    const { workArea } = display(1920, 100, 1280, 720)
    // The right edge is 1920 + 1280 = 3200, less 368 gives 2832. INSERT moves the top down by 120
    // and shortens 680 to 560.
    expect(panelBounds(workArea, INSERT)).toEqual({ x: 2832, y: 220, width: 368, height: 560 })
    expect(panelBounds(workArea, LEFT_RIGHT)).toEqual({ x: 2832, y: 100, width: 368, height: 680 })
  })

  // Sizes follow the primary display's scale: 1280 by 680 becomes 1920 by 1020 at 1.5, but an
  // external display beside an unscaled primary keeps its full 1280 by 720. An origin to the left
  // or above uses the external display's own scale: -1280 × 1.5 = -1920.
  it.each([
    { name: 'one display', panel: main, primary: main, expected: [0, 0, 1920, 1040] },
    { name: 'one scaled display', panel: scaledMain, primary: scaledMain, expected: [0, 0, 1920, 1020] },
    {
      name: 'a scaled one to the right',
      panel: display(1920, 0, 1280, 720, 1.5),
      primary: main,
      expected: [1920, 0, 1280, 720],
    },
    {
      name: 'to the right of a scaled one, both scaled',
      panel: display(1280, 0, 1280, 720, 2),
      primary: scaledMain,
      expected: [1920, 0, 1920, 1020],
    },
    {
      name: 'to the left',
      panel: display(-1280, 0, 1280, 720, 1.5),
      primary: main,
      expected: [-1920, 0, 1280, 720],
    },
    {
      name: 'above',
      panel: display(0, -720, 1280, 720, 1.5),
      primary: main,
      expected: [0, -1080, 1280, 720],
    },
    { name: 'below', panel: display(0, 1080, 1280, 720, 1.5), primary: main, expected: [0, 1080, 1280, 720] },
    {
      name: 'where the add-in says that it is',
      panel: display(-1280, 0, 1280, 720, 2),
      primary: main,
      screens,
      expected: [-2560, 60, 1280, 720],
    },
  ])('places the presentation on $name', ({ panel, primary, screens, expected }) => {
    const [x, y, width = 0, height] = expected
    expect(presentationBounds(panel, primary, INSERT, screens)).toEqual({ x, y, width, height })
    // The column takes the primary display's scale even on another display: 368 × 1.5 = 552 leaves
    // 1368 of 1920.
    const column = 368 * primary.scaleFactor
    const beside = { x, y, width: width - column, height }
    expect(presentationBounds(panel, primary, LEFT_RIGHT, screens)).toEqual(beside)
  })

  it('keeps the toolbar beside the selected shapes on their display', () => {
    const { workArea } = display(1920, 0, 1280, 720)
    const shapes = { left: 2000, top: 100, right: 2400, bottom: 200 }
    expect(toolbarPosition(shapes, workArea)).toEqual({ x: 2400, y: 100 })
    // 3150 + 84 passes the right edge at 3200, so the toolbar moves to 2000 - 84 = 1916.
    expect(toolbarPosition({ ...shapes, right: 3150 }, workArea)).toEqual({ x: 1916, y: 100 })
    // 660 + 35 passes the work area's end at 680, so the toolbar's bottom aligns with the shapes':
    // 700 - 35 = 665.
    expect(toolbarPosition({ ...shapes, top: 660, bottom: 700 }, workArea)).toEqual({ x: 2400, y: 665 })
  })
})
