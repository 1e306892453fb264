import { RollcallCardRange } from '@/shared/constants'
import type { RollcallStudent } from '@/shared/records/member'
import { randomIndex } from '../students'

/** Which student is on which card of the sphere. The number of cards never changes. */
export class CardDeck {
  /** One entry per card; undefined for an empty card. */
  readonly renderList: (RollcallStudent | undefined)[]
  /** Those without a card, in the order in which they get one. */
  readonly unRenderList: RollcallStudent[]
  private readonly known: Set<string>
  /** The card whose student has been shown longest. */
  private oldest = 0

  constructor(students: RollcallStudent[]) {
    const { min, max } = RollcallCardRange
    this.known = new Set(students.map(({ uid }) => String(uid)))
    this.renderList =
      students.length < min
        ? shuffled(Array.from({ length: min }, (_, n) => students[n]))
        : students.slice(0, max)
    this.unRenderList = students.slice(max)
  }

  /** Returns false for a student who is in the deck already. */
  add(student: RollcallStudent): boolean {
    if (this.known.has(String(student.uid))) return false
    this.known.add(String(student.uid))
    const empty = this.renderList.indexOf(undefined)
    if (empty >= 0) this.renderList[empty] = student
    else this.unRenderList.push(student)
    return true
  }

  /** Up to a third of the cards go to waiting students, and as many students start to wait. */
  rotate(): void {
    const cards = this.renderList
    for (const incoming of this.unRenderList.splice(0, Math.floor(cards.length / 3))) {
      // Nobody waits while a card is empty.
      this.unRenderList.push(cards[this.oldest]!)
      cards[this.oldest] = incoming
      this.oldest = (this.oldest + 1) % cards.length
    }
  }
}

function shuffled<T>(items: T[]): T[] {
  for (let last = items.length - 1; last > 0; last--) {
    const other = randomIndex(last + 1)
    ;[items[last], items[other]] = [items[other]!, items[last]!]
  }
  return items
}
