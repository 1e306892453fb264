/*
 * Checks single properties of the inline styles that deck shapes and paragraphs get, one table row
 * per case.
 */
import { expect, it } from 'vitest'
import { boxStyle, paragraphStyle } from './box-style'

/**
 * Without a `Transparency` there is no colour at all, not an opaque one. For 0.25, #3a6 expands to
 * 33aa66, which is 51, 170, 102, with an alpha of 1 - 0.25 = 0.75.
 */
const fill = (Transparency?: number, BackColor = '#3a6') => ({
  Fill: { Visble: true, Transparency, BackColor },
})
const line = (DashStyle: string) => ({ Line: { Visble: true, Weight: 2, BackColor: 'red', DashStyle } })

// An upward orientation replaces the shape's own rotation of 30 degrees, because the decoration is
// spread last.
it.for([
  [fill(0.25), 'backgroundColor', 'rgba(51, 170, 102, 0.75)'],
  [fill(0, 'White'), 'backgroundColor', 'White'],
  [fill(0.5, 'White'), 'backgroundColor', undefined],
  [fill(), 'backgroundColor', undefined],
  [{ ...fill(0), URL: 'https://a.example/a.png' }, 'backgroundColor', undefined],
  [line('msoLineDashDotDot'), 'outline', '2px double red'],
  [line('other'), 'outline', undefined],
  [{ Shadow: { Style: 'msoShadowStyleInnerShadow' } }, 'textShadow', undefined],
  [{ Orientation: 'msoTextOrientationUpward', Rotation: 30 }, 'rotate', '180deg'],
] as const)('%o has the %s %s', ([shape, property, value]) => expect(boxStyle(shape)[property]).toBe(value))

// The first two rows differ in `Type` alone: the numbering style counts only for numbered
// paragraphs.
it.for([
  [{ Type: 'ppBulletNumbered', Style: 'ppBulletRomanUCPeriod' }, 'upper-roman'],
  [{ Type: 'ppBulletUnnumbered', Style: 'ppBulletRomanUCPeriod' }, 'disc'],
  [{ Type: 'ppBulletUnnumbered', BulletHtml: '•' }, undefined],
  [{}, undefined],
] as const)('marks %o with %s', ([paragraph, marker]) => {
  const Bound = { Left: 0, Top: 0, Width: 1, Height: 1 }
  expect(paragraphStyle({ Bound, Lines: [], ...paragraph }).listStyleType).toBe(marker)
})
