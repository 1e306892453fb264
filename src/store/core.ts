import { actions, mutations, type Commit, type Mutation, type State } from './definition'

export type Subscriber = (mutation: Mutation, state: State) => void

type AnyFunction = (context: unknown, payload: unknown) => void

/** A name can come from another process, so it is looked up with care. */
const find = (table: object, name: string): AnyFunction | undefined =>
  Object.hasOwn(table, name) ? (table as Record<string, AnyFunction>)[name] : undefined

/**
 * The part of the store that main process and pages have in common: one state, changed by named mutations
 * and by nothing else, and subscribers that hear of each.
 */
export function createCore(state: State) {
  const subscribers = new Set<Subscriber>()

  /** A type that names no mutation changes nothing. */
  function commitAny(type: string, payload: unknown): void {
    const mutation = find(mutations, type)
    if (!mutation) return
    const [name, isModule] = type.split('/')
    mutation(isModule ? state[name as keyof State] : state, payload)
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
