import type { Id } from '@/shared/records/id'
import {
  CardType,
  findCard,
  type CardChanges,
  type CardOf,
  type TimelineCard,
} from '@/shared/records/student'
import { useStore } from '@/store'
import { shallowRef } from 'vue'

/**
 * Where an entry comes from: a push, a timeline list, or a replay of the whole timeline, which only adds what is
 * still missing.
 */
export type Origin = 'live' | 'list' | 'replay'

export type NewCard<Card = TimelineCard> = Card extends unknown ? Omit<Card, 'key' | 'index'> : never

/** A card that the class screen can be showing. */
export const isShowable = ({ type }: TimelineCard) =>
  type === CardType.SLIDE || type === CardType.PROBLEM || type === CardType.BOARD

/** Not per list: an upload that ends after its lesson must not write to a card of the next one. */
let lastKey = 0

/** The store's `cards`, indexed by their subject, so that no lookup depends on the length of the timeline. */
export function createCardList() {
  const { state, dispatch } = useStore()
  const keysBySubject = new Map<string, number[]>()

  /** The card that the class screen shows. */
  const showing = shallowRef<TimelineCard>()

  /** The cards of a type about one subject, such as a problem's id, oldest first. */
  function cardsOf<Type extends CardType>(type: Type, subject: Id): Readonly<CardOf<Type>>[] {
    const keys = keysBySubject.get(`${type}:${subject}`) ?? []
    return keys.flatMap(key => findCard(state.student.cards, key) ?? []) as CardOf<Type>[]
  }

  function append<Fields extends NewCard>(subject: Id, fields: Fields): Readonly<CardOf<Fields['type']>> {
    const { cards } = state.student
    const [key, index] = [++lastKey, cards.length]
    const name = `${fields.type}:${subject}`
    keysBySubject.set(name, [...(keysBySubject.get(name) ?? []), key])
    dispatch('student/addCard', { ...(fields as NewCard), key, index })
    const card = cards[index] as TimelineCard
    if (card.type !== CardType.MESSAGE) dispatch('student/setHasPPT', true)
    if (isShowable(card)) showing.value = card
    return card as CardOf<Fields['type']>
  }

  function remove({ key }: TimelineCard): void {
    dispatch('student/removeCard', key)
    if (showing.value?.key === key) showing.value = state.student.cards.findLast(isShowable)
  }

  return {
    showing,
    cardsOf,
    find: <Type extends CardType>(type: Type, subject: Id) => cardsOf(type, subject)[0],
    append,
    remove,
    update: <Card extends TimelineCard>({ key }: Card, changes: CardChanges<Card>) =>
      dispatch('student/updateCard', { key, changes }),
  }
}

export type CardList = ReturnType<typeof createCardList>
