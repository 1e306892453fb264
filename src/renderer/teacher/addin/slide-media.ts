/** The videos and audios on a slide, which its shapes name by "lumo://" addresses. */
import { readMediaUrl, type MediaSource } from '@/renderer/features/slides/media-url'
import type { Id } from '@/shared/records/id'
import type { Box } from '@/shared/records/problem'
import type { SlideShape } from '@/shared/records/presentation'

/** `box` is in slide units, `rotation` in degrees. */
export type SlideMedia = MediaSource & { shapeId: Id; box: Box; rotation: number }

interface Size {
  width: number
  height: number
}

export function mediaOf(shapes: readonly Readonly<SlideShape>[] = []): SlideMedia[] {
  return shapes.flatMap(shape => {
    if (!('URL' in shape)) return []
    const source = readMediaUrl(shape.URL)
    const box = { left: shape.Left, top: shape.Top, width: shape.Width, height: shape.Height }
    return source ? [{ ...source, shapeId: shape.PPTShapeId, box, rotation: shape.Rotation || 0 }] : []
  })
}

/** How a slide show fits a deck to its display. Returns undefined if the deck has no usable size. */
export function zoomSlide(deck: Partial<Size>, display: Size) {
  const { width = 0, height = 0 } = deck
  const scaleRate = Math.min(display.width / width, display.height / height)
  if (!(width > 0 && height > 0 && scaleRate > 0)) return undefined
  const offset = { x: (display.width - width * scaleRate) / 2, y: (display.height - height * scaleRate) / 2 }
  return { scaleRate, offset }
}
