import fc from 'fast-check'
import { areas, type AreaName } from '../areas'
import { turns } from './area'
import { BrokenRule, Lesson } from './lesson'
import { retell } from './retell'

export interface Failure {
  seed: number
  /** The shortened story, and what is wrong at its end. */
  story: string
}

export interface PlayOptions {
  /** The sentences of an earlier one, to be played instead. */
  story?: string
  shorten?: boolean
  /** Called with each sentence of the story, as it happens. */
  onTold?: (sentence: string) => void
  onEnd?: (lesson: Lesson) => void
}

let running: Lesson | undefined
/** Node would end the player, and a page only logs it. */
process.on('unhandledRejection', error =>
  running?.world.log.push(`a program: Uncaught: ${String((error as Error)?.stack)}`),
)

/** A story that can't be shortened further within this time is short enough. */
const shorteningTime = 180_000

/**
 * Plays the lesson of this seed, without any names with the people of all areas. It always has pens if these are named, and
 * a teacher with a Mac if `editing` is. If a rule breaks, it plays it again and again with less in it, to shorten it.
 */
export async function play(
  seed: number,
  names: readonly AreaName[],
  { story, shorten = true, onTold, onEnd }: PlayOptions = {},
): Promise<Failure | undefined> {
  const chosen = names.length > 0 ? names.map(name => areas[name]) : Object.values(areas)
  const rules = chosen.flatMap(area => area.rules)
  const actions = chosen.flatMap(area => area.actions)
  let shortest = ''
  const has = { hasPens: names.includes('pens'), hasMac: names.includes('editing') }
  async function perform(act: (lesson: Lesson) => Promise<void>): Promise<void> {
    const lesson = (running = await Lesson.start(seed, rules, onTold, has))
    try {
      await act(lesson)
      await lesson.comeToRest()
    } catch (error) {
      const reason = error instanceof BrokenRule ? error.message : String((error as Error).stack)
      shortest = [...lesson.told, `→ ${reason}`].join('\n')
      throw error
    } finally {
      lesson.world.close()
      running = undefined
      onEnd?.(lesson)
    }
  }
  if (story) {
    await perform(lesson => retell(lesson, actions, story)).catch(error => (shortest ||= String(error)))
    return shortest ? { seed, story: shortest } : undefined
  }
  const commands = fc.commands([turns(actions)], { maxCommands: 300, size: 'max' })
  const property = fc.asyncProperty(commands, turns =>
    perform(lesson => fc.asyncModelRun(() => ({ model: lesson, real: lesson }), turns)),
  )
  const options = { seed, numRuns: 1, unbiased: true }
  const { failed, errorInstance } = await fc.check(property, { ...options, endOnFailure: true })
  if (!failed) return undefined
  // It could not even begin.
  if (!shortest) return { seed, story: String((errorInstance as Error).stack) }
  // Only this may be cut off: the lesson itself is always played to its end.
  if (shorten) await fc.check(property, { ...options, interruptAfterTimeLimit: shorteningTime })
  return { seed, story: shortest }
}
