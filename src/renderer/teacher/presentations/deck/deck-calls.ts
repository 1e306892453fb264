import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { ServiceSlides } from '@/renderer/features/slides/service-slides'
import type { CollectionDeck } from '@/shared/records/collection'
import { sameId, type Id } from '@/shared/records/id'
import type { Lesson } from '@/shared/records/lesson'
import type { Presentation } from '@/shared/records/presentation'
import { markRaw } from 'vue'

export type LoadedDeck = CollectionDeck & { id: Id }

/** Returns undefined if the request fails or the reply holds no deck that can be shown. */
export async function fetchDeck(id: Id): Promise<LoadedDeck | undefined> {
  const reply = await callService('POST', API.teacher.get_cards_info, { collection_id: id, is_web: true })
  const deck = reply.data?.slides
  if (!deck?.Slides?.length || !(deck.Width > 0 && deck.Height > 0)) {
    console.error(`[deck] ${id} was not loaded:`, reply.ok ? 'no slides' : reply.message)
    return undefined
  }
  const { Width, Height } = deck
  const Slides = deck.Slides.map(slide => ({
    ...slide,
    SlideID: slide.SlideID || crypto.randomUUID(),
    Width,
    Height,
    rate: Width / Height,
  }))
  // A deck never changes, so its thousands of records need not be reactive.
  return markRaw({ ...deck, ...(!deck.Version && { Version: '5.0', Language: 'zh-CN' }), id, Slides })
}

/**
 * A deck that was taught in this lesson before a restart goes on with its presentation: its slides get their ids, and
 * the service gets what was edited in the deck since. All pictures are uploaded again, as some may be missing or old.
 * Resolves to false if the service can't be reached.
 */
export async function resumePresentation(
  presentation: Presentation,
  { presentation: id, slideIds }: NonNullable<Lesson['decks']>[string],
): Promise<boolean> {
  const reply = await callService('GET', API.teacher.get_presentation, { presentation_id: id })
  if (!reply.ok) return reply.isFinal
  const { slides } = reply.data
  if (slides.length !== slideIds.length) return true
  for (const slide of presentation.slides) {
    const before = slides[slideIds.findIndex(one => sameId(one, slide.slideId))]
    if (!before) continue
    slide.id = slide.slideId = before.id
    if (slide.problem) slide.problem.problemId = before.id
  }
  if (!presentation.slides.some(slide => slide.id)) return true
  presentation.id = id
  return new ServiceSlides(slides).follow(presentation)
}
