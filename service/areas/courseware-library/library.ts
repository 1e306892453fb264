import type { LibraryFolder } from '@/shared/endpoints/courseware-library'
import type { CollectionDeck } from '@/shared/records/collection'
import { perWorld } from '../../core/state'
import type { Storage } from '../../storage/storage'
import { ensureMedia } from '../media-library/library'
import { coverOf } from './cover'
import { oscillation, oscillationPictures } from './decks/oscillation'
import { poem, poemPictures } from './decks/poem'
import { waterCycle, waterCyclePictures } from './decks/water-cycle'
import { fonts } from './fonts'
import { coverKey, fileUrl, numbered } from './shapes'

export interface StoredDeck {
  id: number
  /** Undefined at the top level. */
  folderId?: number
  /** Of the export. */
  version: number
  deck: CollectionDeck
}

/** Like the decks, they belong to all teachers of the school. */
export const foldersOf = perWorld((): LibraryFolder[] => [
  { id: 1, title: '语文' },
  { id: 2, title: 'Earth Science' },
  { id: 3, title: '下学期' },
])

const pictures: Record<string, string> = { ...oscillationPictures, ...waterCyclePictures, ...poemPictures }

export const storedDeck = (id: number, deck: CollectionDeck, more: Partial<StoredDeck> = {}): StoredDeck => ({
  id,
  version: 1.3,
  deck: { ...deck, Slides: numbered(id, deck.Slides) },
  ...more,
})

/** The school's teachers share one library. */
export const decksOf = perWorld((): StoredDeck[] => [
  storedDeck(101, oscillation),
  storedDeck(102, poem, { folderId: 1 }),
  storedDeck(103, waterCycle, { folderId: 2 }),
  storedDeck(
    104,
    { ...oscillation, Title: '机械振动（2019 年旧版）', Slides: oscillation.Slides.slice(0, 5) },
    { version: 1.2 },
  ),
])

/** Stores the covers of the deck's first `count` slides. */
export async function storeCovers(storage: Storage, { id, deck }: StoredDeck, count?: number): Promise<void> {
  for (const [index, slide] of deck.Slides.slice(0, count).entries()) {
    const key = coverKey(id, index)
    // An uploaded deck has pictures of its own.
    if (slide.Cover !== fileUrl(key)) continue
    await storage.ensure(key, 'image/svg+xml', () => coverOf(deck, slide, pictures))
  }
}

/** Stores everything that the deck refers to. It is made when the deck is first opened. */
export async function storeFiles(storage: Storage, stored: StoredDeck): Promise<void> {
  const mediaIds = stored.deck.Slides.flatMap(slide => slide.Shapes).flatMap(
    ({ URL = '' }) => /^lumo:\/\/ov\w+\/id\/(.+)/.exec(URL)?.[1] ?? [],
  )
  await Promise.all([
    storeCovers(storage, stored),
    ...[...new Set(mediaIds)].map(id => ensureMedia(storage, id)),
    ...Object.entries(pictures).map(([key, picture]) => storage.ensure(key, 'image/svg+xml', () => picture)),
    // Browsers tell a font's format by its content, so one file serves as both.
    ...Object.entries(fonts()).flatMap(([key, font]) =>
      ['ttf', 'woff'].map(extension => storage.ensure(`${key}.${extension}`, 'font/ttf', () => font)),
    ),
  ])
}
