import fc, { type AsyncCommand } from 'fast-check'
import type { Lesson } from './lesson'

export interface Rule {
  /** What must be true, as a sentence. */
  says: string
  /** Returns what is wrong, or nothing. Called when the lesson has come to rest. */
  broken(lesson: Lesson): string | undefined | false
}

export type Action = AsyncCommand<Lesson, Lesson>

export interface Area {
  actions: { weight: number; arbitrary: fc.Arbitrary<Action> }[]
  rules: Rule[]
}

/** Mostly a moment, sometimes at once, now and then long. */
const pauses = fc.oneof(
  { weight: 6, arbitrary: fc.integer({ min: 500, max: 8000 }) },
  { weight: 2, arbitrary: fc.integer({ min: 0, max: 300 }) },
  { weight: 2, arbitrary: fc.integer({ min: 10_000, max: 120_000 }) },
)

interface ActionOptions<Choice> {
  /** The sentence that tells it. */
  says: string | ((choice: Choice, lesson: Lesson) => string)
  /** What the person chooses, beside the moment. */
  choice?: fc.Arbitrary<Choice>
  /** Whether somebody could do it now, from what can be seen. */
  can?(lesson: Lesson, choice: Choice): unknown
  does(lesson: Lesson, choice: Choice): unknown
  /**
   * How often it is tried. What is nearly always possible gets 1 or less, what belongs to a moment 10 or more: it is left
   * out at all other moments.
   */
  weight: number
}

/** Something that somebody may do. A pause follows. */
export function action<Choice = undefined>(options: ActionOptions<Choice>): Area['actions'][number] {
  const { says, can = () => true, does, weight } = options
  const choices = options.choice ?? (fc.constant(undefined) as fc.Arbitrary<unknown> as fc.Arbitrary<Choice>)
  const arbitrary = fc.tuple(choices, pauses).map(([choice, pause]): Action => ({
    check: lesson => !lesson.isOver && Boolean(can(lesson, choice)),
    async run(lesson) {
      lesson.tell(typeof says === 'string' ? says : says(choice, lesson))
      await does(lesson, choice)
      await lesson.world.pass(pause)
    },
    toString: () => (typeof says === 'string' ? says : 'something'),
  }))
  return { weight, arbitrary }
}

/** What an area remembers of each lesson, such as what people have pressed. */
export function memory<State extends object>(create: (lesson: Lesson) => State): (lesson: Lesson) => State {
  const states = new WeakMap<Lesson, State>()
  return lesson => {
    if (!states.has(lesson)) states.set(lesson, create(lesson))
    return states.get(lesson)!
  }
}
