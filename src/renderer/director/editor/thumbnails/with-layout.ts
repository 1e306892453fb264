import type { DirectorSlide } from '@/shared/records/director'
import { USE } from '@/shared/director-constants'
import { copySlide } from '../../common/scheme'

/** The slide in another layout. Its guests and its screen share move into the new frames, in their order. */
export function withLayout({ id, index, shapes }: DirectorSlide, layout: DirectorSlide): DirectorSlide {
  const bound = shapes.filter(shape => shape.tags)
  const share = bound.findLast(({ use }) => use === USE.SCREENSHARE)
  const guests = bound.filter(({ use }) => use === USE.USER)

  const slide = { ...copySlide(layout), id, index }
  for (const frame of slide.shapes.filter(({ use }) => use)) {
    const old = frame.use === USE.SCREENSHARE ? share : guests.shift()
    // A frame's text always goes with its binding.
    if (old) Object.assign(frame, { tags: old.tags, text: old.text })
  }
  return slide
}
