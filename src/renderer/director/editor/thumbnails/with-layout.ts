import type { DirectorSlide } from '@/shared/records/director'
import { USE } from '@/shared/director-constants'
import { copySlide } from '../../common/scheme'

/** The slide in another layout. Its guests and its screen share move into the new frames, in their order. */
export function withLayout({ id, index, shapes }: DirectorSlide, layout: DirectorSlide): DirectorSlide {
  const bound = shapes.filter(shape => shape.tags)
  const share = bound.findLast(({ use }) => use === USE.SCREENSHARE)
  const carried = {
    [USE.SCREENSHARE]: share ? [share] : [],
    [USE.USER]: bound.filter(({ use }) => use === USE.USER),
  }

  const slide = { ...copySlide(layout), id, index }
  for (const frame of slide.shapes) {
    // A slide shows the share, or a member, in one frame only; and a frame's text always goes with its binding.
    const old = frame.use && carried[frame.use].shift()
    if (old) Object.assign(frame, { tags: old.tags, text: old.text })
  }
  return slide
}
