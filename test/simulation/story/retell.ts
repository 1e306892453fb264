import fc from 'fast-check'
import type { Action } from './area'
import type { Lesson } from './lesson'

/** A sentence with its time. What it says of the lines is left out. */
const sentences = /^(\d+):(\d+):([\d.]+) {2}(.*?)(?: {2}\(.* line is .*\))?$/gm

/** Does what a story tells, at its times, except what is no longer possible. */
export async function retell(lesson: Lesson, actions: readonly Action[], story: string): Promise<void> {
  const { clock } = lesson.world
  // Only the sentence tells what somebody decided, so it is searched for among many decisions.
  const decisions = actions.map(({ choice }) =>
    choice ? fc.sample(choice, { seed: 1, numRuns: 20_000 }) : [undefined],
  )
  let start: number | undefined
  for (const [, hours, minutes, seconds, sentence] of story.matchAll(sentences)) {
    const time = ((Number(hours) * 60 + Number(minutes)) * 60 + Number(seconds)) * 1000
    start ??= time - clock.now()
    await lesson.pause(Math.max(0, time - start - clock.now()))
    const isMeant = ({ says }: Action, choice: unknown) => {
      try {
        return (typeof says === 'string' ? says : says(choice, lesson)) === sentence
      } catch {
        return false // it tells of something that isn't there
      }
    }
    const n = actions.findIndex((one, n) => decisions[n]!.some(choice => isMeant(one, choice)))
    if (n < 0) continue
    const { can, does } = actions[n]!
    const choice = decisions[n]!.find(choice => isMeant(actions[n]!, choice))
    if (can && !can(lesson, choice)) continue
    lesson.tell(sentence!)
    await does(lesson, choice)
  }
}
