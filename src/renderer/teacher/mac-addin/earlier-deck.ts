import type { AddinSlide, AddinState } from '@/shared/records/addin'
import type { Lesson } from '@/shared/records/lesson'

type PageSetup = NonNullable<AddinState['pageSetup']>
type Slides = readonly Pick<AddinSlide, 'coverLocalPath'>[]

/** What PowerPoint has exported of a presentation, before its show and since. */
export const exportedPictures = (slides: Slides, { pictures = [] }: PageSetup): string[] => [
  ...new Set([...pictures, ...slides.flatMap(({ coverLocalPath }) => coverLocalPath || [])]),
]

/**
 * What the lesson has kept of a presentation that this session does not know yet. While PowerPoint has it open, it knows
 * the pictures that it has exported, whatever the file is called by now. Otherwise only the name is left.
 */
export function findEarlierDeck(decks: Lesson['decks'] = {}, slides: Slides, pageSetup: PageSetup) {
  const { path } = pageSetup
  const pictures = exportedPictures(slides, pageSetup)
  const all = Object.values(decks)
  const hasPath = (deck: (typeof all)[number]) => path !== undefined && deck.path === path
  const exported = all.filter(deck => deck.pictures?.some(picture => pictures.includes(picture)))
  return exported.find(hasPath) ?? exported[0] ?? all.find(hasPath)
}
