/** The heights of the timeline's items, in pixels. They follow from the cards, so the list need not render all. */
import { CardType, type TimelineCard } from '@/shared/records/student'

const width = 160
const footer = 26
const margins = 10

/** The height of the pill, picture or box. */
export function bodyHeight(card: TimelineCard): number {
  switch (card.type) {
    case CardType.MESSAGE:
      return 20
    case CardType.SLIDE:
    case CardType.PROBLEM:
      return Math.round(width / (card.rate || 16 / 9))
    case CardType.SCREENSHOT:
    case CardType.SHARED_BOARD:
      return Math.min(150, Math.round(width / (card.rate || 16 / 9)))
    case CardType.BOARD:
      return 135
    default:
      return 120
  }
}

export const itemHeight = (card: TimelineCard) =>
  bodyHeight(card) + margins + (card.type === CardType.MESSAGE ? 0 : footer)
