/** Turns a deck's boxes into inline styles. All lengths are slide pixels. */
import { hexToRgba } from '@/renderer/common/common-utils'
import { getHttpsURL } from '@/renderer/features/slides/https-url'
import type { DeckParagraph, DeckShape } from '@/shared/records/collection'
import type { CSSProperties } from 'vue'
import { listMarker } from './list-markers'

const lineDashStyles: Record<string, string> = {
  msoLineSolid: 'solid',
  msoLineSquareDot: 'dotted',
  msoLineRoundDot: 'dotted',
  msoLineDashDot: 'dotted',
  msoLineLongDashDot: 'dotted',
  msoLineSysDot: 'dotted',
  msoLineSysDashDot: 'dotted',
  msoLineDash: 'dashed',
  msoLineLongDash: 'dashed',
  msoLineSysDash: 'dashed',
  msoLineDashDotDot: 'double',
  msoLineLongDashDotDot: 'double',
}

/** Whether a style gives a text shadow. Those that are not listed do. */
const shadowStyles: Record<string, boolean> = { msoShadowStyleInnerShadow: false, msoShadowStyleMixed: false }

const vertical: CSSProperties = { writingMode: 'vertical-rl' }
const sideways: CSSProperties = { ...vertical, textOrientation: 'sideways' }
const orientations: Record<string, CSSProperties> = {
  msoTextOrientationVertical: vertical,
  msoTextOrientationVerticalFarEast: vertical,
  msoTextOrientationHorizontalRotatedFarEast: vertical,
  msoTextOrientationDownward: sideways,
  msoTextOrientationUpward: { ...sideways, rotate: '180deg' },
}

const px = (length?: number) => (length == null ? undefined : `${length}px`)

export function boxStyle(box: Partial<DeckShape> = {}): CSSProperties {
  return {
    left: px(box.Left),
    top: px(box.Top),
    width: px(box.Width),
    minHeight: px(box.Height),
    height: box.URL?.includes('lumo://ovvideo/id/') ? px(box.Height) : undefined,
    zIndex: box.ZOrderPosition,
    // Not `transform`, which the build animations replace.
    rotate: box.Rotation ? `${box.Rotation}deg` : undefined,
    fontSize: px(box.FontSize || undefined),
    ...(!box.URL && decoration(box)),
  }
}

function decoration({ Fill, Line, Shadow, Orientation = '' }: Partial<DeckShape>): CSSProperties {
  const dash = Line?.Visble && Number(Line.Weight) > 0 && lineDashStyles[Line.DashStyle ?? '']
  const hasShadow = Shadow && (shadowStyles[Shadow.Style ?? ''] ?? true)
  return {
    backgroundColor: fillColour(Fill),
    ...(dash && { outline: `${Line.Weight}px ${dash} ${Line.BackColor ?? ''}` }),
    ...(hasShadow && {
      textShadow: `${Shadow.OffsetX ?? 0}px ${Shadow.OffsetY ?? 0}px ${Shadow.Blur ?? 0}px ${Shadow.ForeColor ?? ''}`,
    }),
    ...orientations[Orientation],
  }
}

/** A translucent colour that is not in hex is left out, so that it can't cover what lies below. */
function fillColour({ Visble, Transparency, BackColor = '' }: DeckShape['Fill'] = {}): string | undefined {
  if (!Visble || typeof Transparency !== 'number' || Transparency >= 1) return undefined
  if (Transparency === 0) return BackColor
  if (!/^#?([\da-f]{3}){1,2}$/i.test(BackColor)) return undefined
  const [red, green, blue] = hexToRgba(BackColor)
  return `rgba(${red}, ${green}, ${blue}, ${1 - Transparency})`
}

export const paragraphStyle = (paragraph: DeckParagraph): CSSProperties => ({
  ...boxStyle(paragraph.Bound),
  // The two spaces are swapped on purpose: that is how decks store them.
  marginTop: px(paragraph.SpaceAfter),
  marginBottom: px(paragraph.SpaceBefore),
  lineHeight: paragraph.SpaceWithin || undefined,
  listStyleType: listMarker(paragraph),
})

export const isMedia = ({ URL }: DeckShape): boolean => Boolean(URL?.includes('lumo://'))

/** Returns undefined for a shape that is not a picture. */
export const pictureOf = (shape: DeckShape): string | undefined =>
  shape.URL && !isMedia(shape) ? getHttpsURL(shape.URL) : undefined
