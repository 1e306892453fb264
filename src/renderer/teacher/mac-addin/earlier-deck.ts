import type { AddinState } from '@/shared/records/addin'
import type { Lesson } from '@/shared/records/lesson'

/**
 * What the lesson has kept of a presentation that this session does not know yet. While PowerPoint has it open, it knows
 * the pictures that it has exported, whatever the file is called by now. Otherwise only the name is left.
 */
export function findEarlierDeck(
  decks: Lesson['decks'] = {},
  { path, pictures = [] }: NonNullable<AddinState['pageSetup']>,
) {
  const all = Object.values(decks)
  const hasPath = (deck: (typeof all)[number]) => path !== undefined && deck.path === path
  const exported = all.filter(deck => deck.pictures?.some(picture => pictures.includes(picture)))
  return exported.find(hasPath) ?? exported[0] ?? all.find(hasPath)
}
