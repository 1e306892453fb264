import { sameId, type Id } from '@/shared/records/id'
import type { Presentation, Slide } from '@/shared/records/presentation'
import { useStore } from '@/store'

const slides = () => (useStore().state.presentation?.slides ?? []) as readonly Slide[]

/** A slide of the presentation on the projector, which is always the store's `presentation`. */
export const findSlide = (id: Id | undefined): Slide | undefined =>
  slides().find(slide => sameId(slide.id, id) || sameId(slide.slideId, id))

/** The slide on the projector, from the newest record. Undefined while that is on its way. */
export function shownSlide(): Slide | undefined {
  const { visibleAddin, slide, slideIndex } = useStore().state
  // PowerPoint names its slide, whose number changes as others are edited. Our own views draw theirs by number.
  return visibleAddin ? findSlide(slide?.id) : slides()[slideIndex]
}

/** Where the class was in a presentation, counted from 0. If that slide was deleted, the next one is in its place. */
export function lastPlaceIn({ id, slides }: Presentation): number {
  const { si = 1, sid } = useStore().state.lesson?.records?.[id!] ?? {}
  const index = slides.findIndex(slide => sameId(slide.id, sid))
  return index < 0 ? Math.min(si, slides.length) - 1 : index
}
