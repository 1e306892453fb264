/*
 * Changes which pen a writer holds, and whether the pens and their station can be reached. A
 * writer's `pen` changes at once, while the school's list follows through `register`, so for a
 * while the two can differ. Whatever ends later is put on the world's clock instead of being
 * awaited, which lets other actions happen in the meantime. Those callbacks must therefore not
 * assume that a writer still holds the same pen.
 */
import fc from 'fast-check'
import { action, memory, type Action } from '../../story/area'
import type { Lesson } from '../../story/lesson'
import { hasMarked } from './marks'
import { hasPens, ownPens, registered, sentQuestions, who, writersOf, type Writer } from './memory'
import { hasWritten } from './written'

/**
 * Kept per world rather than per lesson, so lessons that share a world don't give out the same
 * spare number twice. Counting starts after the pens that the writers own.
 */
const spares = memory(
  () => ({ last: ownPens }),
  ({ world }) => world,
)

/** The school's list of pens. Without an owner, a pen is in nobody's name. */
async function register(lesson: Lesson, pen: number, person = ''): Promise<void> {
  const { world } = lesson
  // Pen 7 becomes `PEN-007`.
  await world.school.control('pen', { serial: `PEN-${String(pen).padStart(3, '0')}`, person })
  // The time is noted once the service has replied, and only for a pen that gets an owner. Taking
  // a name away leaves the earlier entry as it was.
  if (person) registered(lesson).set(pen, world.clock.now())
}

/** Nobody could say whose half an answer is if two go on with each other's pen. */
const hasAnswered = (lesson: Lesson, { id, name }: Writer) =>
  sentQuestions(lesson).some(
    question =>
      question.collectedAt === undefined &&
      (hasMarked(lesson, id, question) || hasWritten(lesson, name, question)),
  )

/** Pens change hands, are carried away, and lose their station. */
export const changes: Action[] = [
  action({
    says: ([n, m], lesson) =>
      `${writersOf(lesson)[n]?.name} and ${writersOf(lesson)[m]?.name} swap their pens`,
    choice: fc.tuple(who, who),
    weight: 10,
    // Both may draw the same writer, or one who doesn't exist. A swap also waits while either has
    // answered a question that isn't collected yet.
    can(lesson, [n, m]) {
      const [one, other] = [writersOf(lesson)[n], writersOf(lesson)[m]]
      return (
        hasPens(lesson) && one && other && n !== m && ![one, other].some(each => hasAnswered(lesson, each))
      )
    },
    async does(lesson, [n, m]) {
      const [one, other] = [writersOf(lesson)[n]!, writersOf(lesson)[m]!]
      ;[one.pen, other.pen] = [other.pen, one.pen]
      // One after the other, so between the two calls both pens are in the first writer's name.
      for (const { name, pen } of [one, other]) await register(lesson, pen, name)
    },
  }),
  action({
    says: ([n, seconds], lesson) =>
      `${writersOf(lesson)[n]?.name}'s pen is empty, and the spare one is registered after ${seconds} s`,
    choice: fc.tuple(who, fc.integer({ min: 0, max: 60 })),
    weight: 10,
    can: (lesson, [n]) => hasPens(lesson) && writersOf(lesson)[n],
    does(lesson, [n, seconds]) {
      const { world } = lesson
      const writer = writersOf(lesson)[n]!
      const empty = writer.pen
      // Raised before use: if the last number was 6, the spare is 7. The writer holds it from now
      // on, though it is in nobody's name until the delay is over.
      const pen = (writer.pen = ++spares(lesson).last)
      world.clock.after(seconds * 1000, () => {
        // Looked up by pen when the time comes, because the spare may have been swapped meanwhile
        // and belongs to whoever holds it then. If it was itself replaced, nobody is found and it
        // stays unregistered.
        const owner = writersOf(lesson).find(one => one.pen === pen)
        if (owner) void register(lesson, pen, owner.name)
        // Until now the empty pen was still in its writer's name.
        void register(lesson, empty)
      })
    },
  }),
  action({
    says: ([n, seconds], lesson) => `${writersOf(lesson)[n]?.name}'s pen is out of reach for ${seconds} s`,
    choice: fc.tuple(who, fc.integer({ min: 5, max: 200 })),
    weight: 8,
    can: (lesson, [n]) => hasPens(lesson) && writersOf(lesson)[n],
    does(lesson, [n, seconds]) {
      // The number is taken now, so the same pen comes back even if its writer holds another by
      // then.
      const { pen } = writersOf(lesson)[n]!
      const { pens } = lesson.teacher.computer
      pens.carry(pen, true)
      lesson.world.clock.after(seconds * 1000, () => pens.carry(pen, false))
    },
  }),
  action({
    says: seconds => `the pens' base station is unplugged for ${seconds} s`,
    choice: fc.integer({ min: 5, max: 400 }),
    weight: 4,
    can: hasPens,
    // The action ends at once, and the station stays unplugged while the lesson goes on.
    does({ teacher, world }, seconds) {
      const { pens } = teacher.computer
      pens.unplugStation()
      world.clock.after(seconds * 1000, () => pens.plugInStation())
    },
  }),
]
