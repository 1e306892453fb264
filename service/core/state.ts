import type { Lesson } from '../areas/lessons/lessons'
import type { World } from './world'

function attached<Owner extends object, State extends object>(create: (owner: Owner) => State) {
  const states = new WeakMap<Owner, State>()
  return (owner: Owner): State => {
    let state = states.get(owner)
    if (!state) states.set(owner, (state = create(owner)))
    return state
  }
}

/**
 * An area's own state in each world, created on first use and gone after a reset:
 * `const papersOf = perWorld(() => new Map<number, Paper>())`, then `papersOf(world).get(id)`.
 */
export const perWorld = <State extends object>(create: (world: World) => State) => attached(create)

/** The same for each lesson. */
export const perLesson = <State extends object>(create: (lesson: Lesson) => State) => attached(create)

/** A `setTimeout` that is cancelled when `signal` (usually `world.discarded`) aborts. Returns its cancel function. */
export function schedule(signal: AbortSignal, delayMs: number, task: () => void): () => void {
  if (signal.aborted) return () => {}
  const timer = setTimeout(() => {
    cancel()
    task()
  }, delayMs).unref()
  function cancel(): void {
    clearTimeout(timer)
    signal.removeEventListener('abort', cancel)
  }
  signal.addEventListener('abort', cancel)
  return cancel
}
