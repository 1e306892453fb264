/** The store's list of a presentation's slides, made from what the add-in on macOS reports. */
import { SlideStatus } from '@/shared/constants'
import { numberSlides, type AddinSlide, type MacSlide } from '@/shared/records/addin'
import { sameId, type Id } from '@/shared/records/id'
import { randomUUID } from 'node:crypto'
import { lumo } from '../lumo'

export const slidesNow = (): AddinSlide[] => lumo.store.state.addin.slides ?? []

export const findSlide = (slides: readonly AddinSlide[], id: Id | undefined) =>
  slides.find(({ pptSlideId }) => sameId(pptSlideId, id))

export const newSlide = (
  { pptSlideId, problem, shapes }: MacSlide,
  index: number,
  deck: string,
): AddinSlide => ({
  id: '',
  index,
  slideId: randomUUID(),
  pptSlideId: pptSlideId ?? index + 1,
  pptSlideIndex: index + 1,
  note: '',
  shapes: shapes ?? [],
  status: SlideStatus.INIT,
  update: false,
  cover: '',
  key: '',
  coverLocalPath: '',
  clickCount: 0,
  step: -1,
  deck,
  ...(problem && { problem }),
})

/** Its picture has to be exported and stored again. */
export const changedSlide = (
  before: AddinSlide,
  { problem = before.problem, shapes = [] }: MacSlide,
): AddinSlide => ({
  ...before,
  ...(problem && { problem }),
  ...{ shapes, status: SlideStatus.INIT, coverLocalPath: null, update: true },
})

/** `before` is the list of the presentation's last show. PowerPoint exports a changed slide under another name. */
export function formatSlides(
  list: readonly MacSlide[],
  deck: string,
  before: readonly AddinSlide[],
): AddinSlide[] {
  const slides = list.map((slide, index) => {
    const known = findSlide(before, slide.pptSlideId ?? index + 1)
    if (!known) return newSlide(slide, index, deck)
    const isStored = known.coverLocalPath === slide.coverLocalPath && known.status !== SlideStatus.INIT
    return isStored ? known : changedSlide(known, slide)
  })
  return numberSlides(slides)
}
