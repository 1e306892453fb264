import { sameId, type Id } from '@/shared/records/id'
import type { Slide } from '@/shared/records/presentation'
import type { SlideChange } from './presentation-calls'

/**
 * What the service has to do so that it has exactly these slides, apart from their order. `known` are the ids of those
 * that it has; a slide without an id is new.
 */
export function slideOperations(slides: readonly Slide[], known: readonly Id[]): SlideChange[] {
  const operations: SlideChange[] = []
  const deleted = known.filter(id => !slides.some(slide => sameId(slide.id, id)))
  if (deleted.length > 0) operations.push({ op: 'delete', data: deleted })

  let prevId: Id = '0'
  let run: Slide[] | undefined
  for (const slide of slides) {
    if (slide.id) {
      prevId = slide.id
      run = undefined
    } else if (run) {
      run.push(slide)
    } else {
      run = [slide]
      operations.push({ op: 'add', prevId, data: run })
    }
  }
  return operations
}

/** The service's order after these operations, whose new slides have their ids by now. */
export function orderAfter(operations: readonly SlideChange[], known: readonly Id[]): Id[] {
  return operations.reduce<Id[]>(
    (order, operation) => {
      if (operation.op === 'sequence') return operation.data
      if (operation.op === 'delete') return order.filter(id => !operation.data.some(one => sameId(one, id)))
      const place = order.findIndex(id => sameId(id, operation.prevId)) + 1
      const added = operation.data.flatMap(({ id }) => id ?? [])
      return [...order.slice(0, place), ...added, ...order.slice(place)]
    },
    [...known],
  )
}
