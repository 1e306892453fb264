/*
 * Serves the shared deck library: a listing by folder, the content of one deck, and two control
 * routes that add and edit decks. All of them work on the world's list from decksOf, so a deck
 * added or edited through a control route shows up in the next listing. Files are stored as they
 * are needed, first covers for a listing and the rest when a deck is opened.
 */
import type { DeckMaster, DeckSlide } from '@/shared/records/collection'
import { ServiceError } from '../../core/errors'
import type { Router } from '../../core/router'
import { oscillation } from './decks/oscillation'
import { decksOf, foldersOf, storeCovers, storedDeck, storeFiles } from './library'

export function libraryRoutes(routes: Router): void {
  routes.signedIn('GET', '/v/cards/own_collections', async ({ service, world, number }) => {
    const folderId = number('directory_id')
    const folders = foldersOf(world)
    if (folderId && !folders.some(({ id }) => id === folderId)) throw new ServiceError(404, '文件夹不存在')
    // Without a folder id this compares undefined with undefined, which picks the decks at the top
    // level.
    const decks = decksOf(world).filter(stored => stored.folderId === folderId)
    // The listing shows just the first slide's cover, so the others wait until the deck is opened.
    await Promise.all(decks.map(stored => storeCovers(service.storage, stored, 1)))
    return {
      directory: folderId ? [] : folders,
      collections: decks.map(({ id, version, deck }) => ({
        id,
        version,
        title: deck.Title ?? '',
        cover: deck.Slides[0]?.Cover,
      })),
    }
  })

  routes.signedIn('POST', '/api/web_lesson/collection_info/', async ({ service, world, number }) => {
    const stored = decksOf(world).find(({ id }) => id === number('collection_id'))
    if (!stored) throw new ServiceError(404, '课件不存在')
    // This is awaited so that the files exist before the client learns their URLs.
    await storeFiles(service.storage, stored)
    return { slides: stored.deck }
  })

  // Adds a deck to the top level: these `slides`, or the physics deck's repeated to a `length`.
  routes.open('POST', '/_control/deck', ({ world, text, number, request }) => {
    const sample = oscillation.Slides
    // The modulo starts over at the end: of five slides, a length of 7 takes 0 to 4 and then 0 and
    // 1.
    const Slides =
      (request.fields['slides'] as DeckSlide[] | undefined) ??
      Array.from({ length: number('length') ?? sample.length }, (_, index) => sample[index % sample.length]!)
    const id = world.newId()
    // Masters and size come from the physics deck. storedDeck copies and renumbers the slides, so
    // repeated ones get ids and covers of their own.
    decksOf(world).push(storedDeck(id, { ...oscillation, Title: text('title'), Slides }))
    return { id }
  })
  // Edits a deck: `order` lists its slides by number, and has a 0 for each new one; `masters` replaces its masters.
  routes.open('POST', '/_control/deck/edit', ({ world, number, request }) => {
    const stored = decksOf(world).find(({ id }) => id === number('id'))
    if (!stored) throw new ServiceError(404, '课件不存在')
    const { Slides, Masters } = stored.deck
    const { order = Slides.map((_, index) => index + 1), masters = Masters } = request.fields as {
      order?: number[]
      masters?: DeckMaster[]
    }
    // With the order [2, 0, 1] the second slide comes first, then a new one, then the former
    // first. A new slide copies the first slide's content under a fresh SlideID, while the kept
    // ones retain theirs.
    const edited = order.map(place => Slides[place - 1] ?? { ...Slides[0]!, SlideID: world.newId() })
    stored.deck = { ...stored.deck, Masters: masters, Slides: edited }
    return {}
  })
}
