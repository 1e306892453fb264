/*
 * Tests how the deck shares students between its cards and the queue of those waiting, as it turns
 * and when somebody is added.
 */
import { expect, it } from 'vitest'
import { CardDeck } from './card-deck'

const students = (count: number) => Array.from({ length: count }, (_, n) => ({ uid: n + 1 }))
/**
 * Cards without a student drop out, since `flatMap` flattens the empty array away.
 */
const shown = (deck: CardDeck) => deck.renderList.flatMap(student => student?.uid ?? [])

it.for([
  { count: 10, cards: 54 },
  { count: 80, cards: 80 },
  { count: 131, cards: 130 },
  { count: 500, cards: 130 },
])('shows all of $count students on $cards cards in turn, none twice', ({ count, cards }) => {
  const deck = new CardDeck(students(count))
  const seen = new Set(shown(deck))
  for (let turn = 0; turn < 10; turn++) {
    deck.rotate()
    expect(deck.renderList).toHaveLength(cards)
    expect(new Set(shown(deck)).size).toBe(Math.min(count, cards))
    // Cards and queue together must hold everybody after each turn. With 131 students, 130 are
    // shown and one waits.
    expect(new Set([...shown(deck), ...deck.unRenderList.map(({ uid }) => uid)]).size).toBe(count)
    for (const uid of shown(deck)) seen.add(uid)
  }
  expect(seen.size).toBe(count)
})

it('gives a latecomer an empty card or a place in the queue, once', () => {
  const deck = new CardDeck(students(53))
  // 53 students leave one of the 54 cards empty. 54 takes it and 55 has to queue, while 1 and the
  // two strings are already known and add nothing.
  for (const uid of [54, '54', 1, 55, '55']) deck.add({ uid })
  expect(shown(deck)).toHaveLength(54)
  expect(deck.unRenderList).toEqual([{ uid: 55 }])
})
