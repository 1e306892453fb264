import type { ParagraphBox, RemarkBox } from '@/shared/records/remark'
import type { CSSProperties } from 'vue'

export const px = (length?: number) => (length ? `${length}px` : undefined)

/** A box's font size, and its background if that is opaque. */
export const fillStyle = ({ fontSize, fill }: RemarkBox): CSSProperties => ({
  fontSize: px(fontSize),
  backgroundColor: fill?.visble && !Number(fill.transparency ?? 0) ? fill.backColor : undefined,
})

/** The two spaces are swapped on purpose: that is how decks store them. */
export const paragraphSpacing = (bound: ParagraphBox = {}): CSSProperties => ({
  marginTop: px(bound.spaceAfter),
  marginBottom: px(bound.spaceBefore),
  lineHeight: bound.spaceWithin || undefined,
})
