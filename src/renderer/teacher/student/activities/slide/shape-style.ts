import type { Box } from '@/shared/records/problem'
import type { CSSProperties } from 'vue'

export type SlideShape = Partial<Box> & { zOrderPosition?: number; rotation?: number }

/** Places an element on a shape of a slide that is drawn at `scale`. `bleed` enlarges it on every side. */
export function shapeStyle(shape: SlideShape, bleed = 0, scale = 1): CSSProperties {
  const { left = 0, top = 0, width = 0, height = 0, zOrderPosition, rotation } = shape
  return {
    position: 'absolute',
    left: `${left * scale - bleed}px`,
    top: `${top * scale - bleed}px`,
    width: `${Number(width) * scale + 2 * bleed}px`,
    minHeight: `${Number(height) * scale + 2 * bleed}px`,
    zIndex: zOrderPosition,
    rotate: rotation ? `${rotation}deg` : undefined,
  }
}
