import fc, { type Arbitrary, type AsyncCommand } from 'fast-check'
import { Chance } from '../world/chance'
import type { Lesson } from './lesson'

export interface Rule {
  /** What must be true, as a sentence. */
  says: string
  /** Also holds when a lesson is over, or somebody isn't in the next one yet. */
  betweenLessons?: boolean
  /** Also holds while people act: it is never broken for so many milliseconds. */
  within?: number
  /** Returns what is wrong, or nothing. Called when the lesson has come to rest. */
  broken(lesson: Lesson): string | undefined | false
}

/** Something that somebody may do, or that happens. */
export interface Action<Choice = unknown> {
  /** The sentence that tells it. */
  says: string | ((choice: Choice, lesson: Lesson) => string)
  /** What the person decides. */
  choice?: Arbitrary<Choice>
  /** Whether it is possible now. People go by what they see. */
  can?(lesson: Lesson, choice: Choice): unknown
  does(lesson: Lesson, choice: Choice): unknown
  /** How often it happens, compared with all else that is possible at the same moment. Mishaps have 1, a pause 20, and a
   * button that belongs to a moment 100 or more. */
  weight: number
}

export interface Area {
  actions: Action[]
  rules: Rule[]
}

/** Gives the choice its type. */
export const action = <Choice>(one: Action<Choice>): Action => one as Action

/** Mostly a moment, sometimes at once, now and then long. */
const pauses = fc.oneof(
  { weight: 6, arbitrary: fc.integer({ min: 500, max: 8000 }) },
  { weight: 2, arbitrary: fc.integer({ min: 0, max: 300 }) },
  { weight: 2, arbitrary: fc.integer({ min: 10_000, max: 120_000 }) },
)

/**
 * A moment in which somebody does one of these things. Each has a score of its own, and the highest that is possible wins:
 * so a turn remains the same if others before it are left out.
 */
export const turns = (actions: readonly Action[]): Arbitrary<AsyncCommand<Lesson, Lesson>> =>
  fc.tuple(fc.noShrink(fc.integer()), pauses).map(([seed, pause]) => {
    let found: { says: string; act: () => unknown } | undefined
    return {
      check: lesson => {
        found = lesson.isOver ? undefined : choose(actions, seed, lesson as Lesson)
        return found !== undefined
      },
      async run(_model, lesson) {
        const { says, act } = found!
        // This object stays until the story has been shortened, and the lesson must not.
        found = undefined
        lesson.tell(says)
        await act()
        await lesson.pause(pause)
      },
      toString: () => 'a turn',
    }
  })

function choose(actions: readonly Action[], seed: number, lesson: Lesson) {
  const chance = new Chance(seed)
  const ranked = actions
    .map(one => ({ one, seed: chance.below(2 ** 31), score: Math.log(chance.random()) / one.weight }))
    .sort((a, b) => b.score - a.score)
  for (const { one, seed } of ranked) {
    const { says, can, does } = one
    const choice = one.choice && fc.sample(one.choice, { seed, numRuns: 1 })[0]
    if (can && !can(lesson, choice)) continue
    return {
      says: typeof says === 'string' ? says : says(choice, lesson),
      act: () => does(lesson, choice),
    }
  }
  return undefined
}

/** What an area remembers of each lesson, such as what people have pressed. With another `key`, of the whole story. */
export function memory<State extends object>(
  create: (lesson: Lesson) => State,
  key: (lesson: Lesson) => object = ({ record }) => record,
): (lesson: Lesson) => State {
  const states = new WeakMap<object, State>()
  return lesson => {
    const owner = key(lesson)
    if (!states.has(owner)) states.set(owner, create(lesson))
    return states.get(owner)!
  }
}
