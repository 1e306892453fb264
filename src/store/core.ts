import { actions, mutations, type Commit, type Mutation, type State } from './definition'

export type Subscriber = (mutation: Mutation, state: State) => void

type AnyFunction = (context: unknown, payload: unknown) => void

/** A name can come from another process, so only own properties count. */
const find = (table: object, name: string): AnyFunction | undefined =>
  Object.hasOwn(table, name) ? (table as Record<string, AnyFunction>)[name] : undefined

/**
 * The part of the store common to the main process and pages: one state, changed only by named mutations,
 * and subscribers that are notified of each.
 */
export function createCore(state: State, runMutation = (mutate: () => void) => mutate()) {
  const subscribers = new Set<Subscriber>()

  /** An unknown type is ignored. */
  function commitAny(type: string, payload: unknown): void {
    const mutation = find(mutations, type)
    if (!mutation) return
    const [name, isModule] = type.split('/')
    runMutation(() => mutation(isModule ? state[name as keyof State] : state, payload))
    for (const subscriber of [...subscribers]) {
      try {
        subscriber({ type, payload } as Mutation, state)
      } catch (error) {
        console.error(`[store] a subscriber failed at ${type}:`, error)
      }
    }
  }

  const commit: Commit = (type, ...payload) => commitAny(type, payload[0])

  function runAction(type: string, payload: unknown): void {
    const action = find(actions, type)
    if (action) action(commit, payload)
    else commitAny(type, payload)
  }

  /** Calls back after every mutation, in the order of subscribing, until the returned function is called. */
  function subscribe(subscriber: Subscriber): () => void {
    subscribers.add(subscriber)
    return () => subscribers.delete(subscriber)
  }

  return { state, commit, commitAny, runAction, subscribe }
}
