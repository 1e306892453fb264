/*
 * Checks that `slideOperations` finds the deletes and adds between the service's slides and a
 * deck, and that `orderAfter` derives the resulting order from them.
 */
import type { Slide } from '@/shared/records/presentation'
import { expect, it } from 'vitest'
import { orderAfter, slideOperations } from './slide-operations'

/** One letter for each slide; those in capitals are new. */
const slidesOf = (letters: string): Slide[] =>
  [...letters].map(letter => (/[A-Z]/.test(letter) ? { cover: letter } : { id: letter }))

// In the last row b goes and X lands after c, giving acX: moves are not among the operations, so a
// stays before c.
it.for([
  { slides: 'abc', known: 'abc', operations: '', order: 'abc' },
  { slides: 'XaYZbc', known: 'abc', operations: 'add 0 X, add a YZ', order: 'XaYZbc' },
  { slides: 'cXa', known: 'abc', operations: 'delete b, add c X', order: 'acX' },
])('$known becomes $slides', ({ slides, known, operations, order }) => {
  const found = slideOperations(slidesOf(slides), [...known])
  const texts = found.map(operation => {
    if (operation.op !== 'add') return `${operation.op} ${operation.data.join('')}`
    return `add ${operation.prevId} ${operation.data.map(({ cover }) => cover).join('')}`
  })
  expect(texts.join(', ')).toBe(operations)

  // Ids are set as after a reply, because `orderAfter` leaves out added slides without one.
  for (const operation of found)
    if (operation.op === 'add') for (const slide of operation.data) slide.id = slide.cover
  expect(orderAfter(found, [...known]).join('')).toBe(order)
})
