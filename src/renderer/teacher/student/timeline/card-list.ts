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
    const cards = keys.flatMap(key => findCard(state.student.cards, key) ?? []) as CardOf<Type>[]
    return cards.sort((one, other) => one.index - other.index)
  }

  function add<Fields extends NewCard>(subject: Id, fields: Fields, index: number) {
    const key = ++lastKey
    const name = `${fields.type}:${subject}`
    keysBySubject.set(name, [...(keysBySubject.get(name) ?? []), key])
    dispatch('student/addCard', { ...(fields as NewCard), key, index })
    const card = state.student.cards[index] as TimelineCard
    if (card.type !== CardType.MESSAGE) dispatch('student/setHasPPT', true)
    return card as Readonly<CardOf<Fields['type']>>
  }

  function append<Fields extends NewCard>(subject: Id, fields: Fields) {
    const card = add(subject, fields, state.student.cards.length)
    if (isShowable(card)) showing.value = card
    return card
  }

  /** Adds a card at its time's place. The class screen has moved on from it. */
  function insert<Fields extends NewCard & { time: number }>(subject: Id, fields: Fields) {
    const before = state.student.cards.findLastIndex(({ time }) => Number(time) <= fields.time)
    const card = add(subject, fields, before + 1)
    showing.value ??= card
    return card
  }

  /** The teacher has returned to a card. Whoever watches the class screen follows, but it is not announced as a new one. */
  function showAgain(card: TimelineCard): void {
    showing.value = card
    dispatch('student/setCannotbeclosedMsg', card)
    dispatch('student/setCannotbeclosedMsg', null)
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
    insert,
    showAgain,
    remove,
    update: <Card extends TimelineCard>({ key }: Card, changes: CardChanges<Card>) =>
      dispatch('student/updateCard', { key, changes }),
  }
}

export type CardList = ReturnType<typeof createCardList>
