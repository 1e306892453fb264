import { memory, type Rule } from '../story/area'
import type { Lesson } from '../story/lesson'
import { timeText } from '../world/world'
import type { Person } from './person'

const disappointed = memory(
  (): string[] => [],
  ({ world }) => world,
)
/** So long after an outage all programs have noticed it, and are connected again. */
const recovery = 120_000

/** Somebody wants something ordinary. It need not last: people change their minds. */
export function wish(
  lesson: Lesson,
  person: Person,
  what: string,
  isTrue: () => unknown,
  seconds = 15,
): void {
  const { clock } = lesson.world
  const start = clock.now()
  const { computer } = person
  const { page } = computer
  const isDisturbed = () =>
    person.computer !== computer ||
    computer.page !== page ||
    person.leftAt > start ||
    lesson.people.some(({ computer: { line } }) => line.state !== 'good' || start - line.since < recovery)
  function look(): void {
    if (isDisturbed() || isTrue()) return
    // Often, because it can be over soon: two keys end a show that begins on the last slide.
    if (clock.now() - start < seconds * 1000) clock.after(100, look)
    else disappointed(lesson).push(`${person.name} wanted ${what} at ${timeText(start)}`)
  }
  look()
}

export const wishesComeTrue: Rule = {
  says: 'An ordinary wish comes true within seconds',
  betweenLessons: true,
  broken: lesson => disappointed(lesson)[0],
}
