import { onScopeDispose } from 'vue'

export type Step<Argument = void> = (argument: Argument) => void | Promise<void>

/** A step that hangs must not keep the user in the lesson. */
const timeout = 5000

/** A list of callbacks that components add to for as long as they are mounted. */
export function createSteps<Argument = void>(name: string) {
  const steps = new Set<Step<Argument>>()

  /** Never rejects: a step that fails or times out is logged. */
  async function runOne(step: Step<Argument>, argument: Argument): Promise<void> {
    let timer: number | undefined
    try {
      await new Promise<void>((resolve, reject) => {
        timer = window.setTimeout(() => reject(new Error('timed out')), timeout)
        Promise.resolve(step(argument)).then(resolve, reject)
      })
    } catch (error) {
      console.error(`[${name}] exception:%s`, error)
    }
    window.clearTimeout(timer)
  }

  return {
    add(step: Step<Argument>): void {
      steps.add(step)
      onScopeDispose(() => steps.delete(step))
    },
    /** One after the other, in the order in which they were added. */
    async run(argument: Argument): Promise<void> {
      for (const step of steps) await runOne(step, argument)
    },
  }
}
