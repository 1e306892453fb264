/*
 * Brings a presentation's slide list in line with an edited cloud document and has the service
 * repeat each step. Removals come first, then additions, then the new order, and each step works
 * on the list that the one before it left. The local list changes before the matching `send`, and
 * a `send` that rejects ends the whole change.
 */
import { sleep } from '@/renderer/common/common-utils'
import type { SlideChange } from '@/renderer/features/slides/presentation-calls'
import { serverIds } from '@/renderer/features/slides/service-slides'
import type { DocumentChange } from '@/shared/cloud-document'
import { SlideStatus } from '@/shared/constants'
import { sameId, type Id } from '@/shared/records/id'
import type { Presentation, Slide } from '@/shared/records/presentation'

export const newSlide = (index: number): Slide => ({
  id: '',
  slideId: crypto.randomUUID(),
  index,
  note: '',
  shapes: [],
  status: SlideStatus.INIT,
  cover: '',
  key: '',
  clickCount: 0,
  step: -1,
})

/** Has the service make a change too. */
type Send = (change: SlideChange) => Promise<unknown>

/** Applies an edit of the document to the presentation, here and on the service. */
export async function applyChange(
  presentation: Presentation,
  change: DocumentChange,
  send: Send,
): Promise<void> {
  await removeSlides(presentation, change, send)
  await addSlides(presentation, change, send)
  await sleep(100)
  await moveSlides(presentation, change, send)
}

const isNamed = ({ operations }: DocumentChange, type: string, { WPSSlideId }: Pick<Slide, 'WPSSlideId'>) =>
  operations.some(({ Type, SlideId }) => Type === type && sameId(SlideId, WPSSlideId))

/**
 * Replaces the list and renumbers it, so that `index` equals the position after every step.
 */
function setSlides(presentation: Presentation, slides: Slide[]): void {
  presentation.slides = slides
  slides.forEach((slide, index) => (slide.index = index))
}

async function removeSlides(presentation: Presentation, change: DocumentChange, send: Send) {
  const removed = presentation.slides.filter(slide => isNamed(change, 'remove', slide))
  setSlides(
    presentation,
    presentation.slides.filter(slide => !removed.includes(slide)),
  )
  const data = serverIds(removed)
  // Slides for which there are no server ids are dropped here only, without a call.
  if (data.length > 0) await send({ op: 'delete', data })
}

async function addSlides(presentation: Presentation, change: DocumentChange, send: Send) {
  const slides = [...presentation.slides]
  /** The new slides by the id of the slide that they follow; 0 is the front. */
  const groups = new Map<Id, Slide[]>()
  // Entries are visited in document order and each new slide is spliced in at once, which keeps
  // later positions right. For slides X, Y and a document X, N, M, Y, N goes in at 1 and M at 2,
  // before Y.
  change.WPSSlides.forEach((entry, position) => {
    if (!isNamed(change, 'add', entry)) return
    const { WPSSlideId, cover = '' } = entry
    const slide = { ...newSlide(position), WPSSlideId, cover, key: cover, status: SlideStatus.UPLOADED }
    const prevId = serverIds(slides.slice(0, position)).at(-1) ?? 0
    slides.splice(position, 0, slide)
    groups.set(prevId, [...(groups.get(prevId) ?? []), slide])
  })
  setSlides(presentation, slides)
  // One call for each group of slides with the same predecessor, sent one after another.
  for (const [prevId, data] of groups) await send({ op: 'add', prevId, data })
}

async function moveSlides(presentation: Presentation, { WPSSlides }: DocumentChange, send: Send) {
  const { slides } = presentation
  const ordered = WPSSlides.flatMap(
    entry => slides.find(slide => sameId(slide.WPSSlideId, entry.WPSSlideId)) ?? [],
  )
  // Entries without a local slide are skipped above, so a different length means that the lists
  // don't hold the same slides, and the order stays. For A, B, C and a document C, A, B the
  // lengths match and the order differs, so it is sent; a document C, A changes nothing.
  if (ordered.length !== slides.length || ordered.every((slide, index) => slide === slides[index])) return
  setSlides(presentation, ordered)
  await send({ op: 'sequence', data: serverIds(ordered) })
}
