import fc from 'fast-check'
import { areas, type AreaName } from '../areas'
import type { Rule } from './area'
import { Lesson } from './lesson'

export interface Failure {
  seed: number
  /** The shortened story, and what is wrong at its end. */
  story: string
}

class Broken extends Error {}

function checkRules(lesson: Lesson, rules: readonly Rule[]): void {
  for (const { says, broken } of rules) {
    const wrong = broken(lesson)
    if (wrong) throw new Broken(`${says}: ${wrong}`)
  }
}

/** Plays the lesson of this seed. If a rule breaks, it plays it again and again with less in it, to shorten it. */
export async function play(seed: number, names: readonly AreaName[]): Promise<Failure | undefined> {
  const chosen = names.length > 0 ? names.map(name => areas[name]) : Object.values(areas)
  const rules = chosen.flatMap(area => area.rules)
  const actions = chosen.flatMap(area => area.actions)
  let shortest = ''
  const property = fc.asyncProperty(
    // Most are impossible when their turn comes, and are left out.
    fc.commands([fc.oneof(...actions)], { maxCommands: 600, size: 'max' }),
    async commands => {
      const lesson = await Lesson.start(seed)
      try {
        await fc.asyncModelRun(() => ({ model: lesson, real: lesson }), commands)
        for (const { computer } of lesson.people) computer.line.become('good')
        await lesson.world.pass(90_000)
        checkRules(lesson, rules)
        if (process.env['TELL']) console.log(lesson.told.join('\n'))
      } catch (error) {
        const reason = error instanceof Broken ? error.message : String((error as Error).stack)
        shortest = [...lesson.told, `→ ${reason}`].join('\n')
        throw error
      } finally {
        lesson.world.close()
      }
    },
  )
  const result = await fc.check(property, { seed, numRuns: 1, unbiased: true })
  return result.failed ? { seed, story: shortest } : undefined
}
