import type { Box } from '@/shared/records/problem'
import type { CSSProperties } from 'vue'

export type SlideShape = Partial<Box> & { zOrderPosition?: number; rotation?: number }

/** Places an element on a shape of a slide, in the slide's pixels. `bleed` enlarges it on every side. */
export function shapeStyle(shape: SlideShape, bleed = 0): CSSProperties {
  const { left = 0, top = 0, width = 0, height = 0, zOrderPosition, rotation } = shape
  return {
    position: 'absolute',
    left: `${left - bleed}px`,
    top: `${top - bleed}px`,
    width: `${Number(width) + 2 * bleed}px`,
    minHeight: `${Number(height) + 2 * bleed}px`,
    zIndex: zOrderPosition,
    rotate: rotation ? `${rotation}deg` : undefined,
  }
}
