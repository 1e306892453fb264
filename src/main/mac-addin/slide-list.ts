/** The store's list of a presentation's slides, made from what the add-in on macOS reports. */
import { SlideStatus } from '@/shared/constants'
import { numberSlides, type AddinSlide, type AddinState, type MacSlide } from '@/shared/records/addin'
import { sameId, type Id } from '@/shared/records/id'
import { randomUUID } from 'node:crypto'
import { lumo } from '../lumo'

export const slidesNow = (): AddinSlide[] => lumo.store.state.addin.slides ?? []

export const findSlide = (slides: readonly AddinSlide[], id: Id | undefined) =>
  slides.find(({ pptSlideId }) => sameId(pptSlideId, id))

const newSlide = ({ pptSlideId, problem, shapes }: MacSlide, index: number, deck: string): AddinSlide => ({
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
const changedSlide = (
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

/** The slide with the number `si` was added, unless it is known by now. */
export function changeList(deck: string, known: AddinSlide | undefined, change: MacSlide, si: number): void {
  const slides = slidesNow()
  const { operations = {} } = lumo.store.state.addin
  const changed = known ? changedSlide(known, change) : newSlide(change, si - 1, deck)
  const list = known ? slides.with(slides.indexOf(known), changed) : slides.toSpliced(si - 1, 0, changed)
  const kind = known ? 'update' : 'add'
  lumo.store.dispatch('setAddin', {
    slides: numberSlides(list),
    operations: { ...operations, [kind]: { slides: [...(operations[kind]?.slides ?? []), changed] } },
  })
}

export function changePageSetup(
  changes: Partial<AddinState['pageSetup']>,
  others: Partial<AddinState> = {},
): void {
  const { pageSetup } = lumo.store.state.addin
  if (pageSetup) lumo.store.dispatch('setAddin', { pageSetup: { ...pageSetup, ...changes }, ...others })
}

export function setPrestotal(total = 0): void {
  if (total) changePageSetup({ count: total }, { operations: {} })
}
