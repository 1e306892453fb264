import { sameId, type Id } from '@/shared/records/id'
import type { Presentation, Slide } from '@/shared/records/presentation'

/** The `cover` of a slide whose picture could not be made, and the message that is shown instead. */
export const failedCovers = new Map([
  ['lumo://error/upload-error', 'SLIDE_UPLOAD_FAILED'],
  ['lumo://error/export-error', 'SLIDE_EXPORT_FAILED'],
])

/** The slide with this id or, without an id, the one at the page number. */
export function getSlideData(slides: Slide[] = [], page?: number, sid?: Id): Slide | undefined {
  return Number(sid) > 0 ? slides.find(({ id }) => sameId(id, sid)) : slides[Number(page) - 1]
}

export const sizeOf = ({ width = 960, height = 540 }: Partial<Presentation> = {}) => ({
  Width: width,
  Height: height,
  rate: width / height,
})
