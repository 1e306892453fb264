import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import type { CollectionDeck } from '@/shared/records/collection'
import type { Id } from '@/shared/records/id'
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
