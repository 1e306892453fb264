type Setter<S, K extends keyof S> = null extends S[K]
  ? (state: S, payload?: S[K]) => void
  : (state: S, payload: S[K]) => void

/**
 * Mutations that do nothing but replace a key with their payload, as a table of name and key. A key that
 * may be null becomes null when there is no payload.
 */
export function setters<S extends object>() {
  return <const T extends Record<string, keyof S>>(table: T) => {
    const mutations: Record<string, (state: S, payload?: S[keyof S]) => void> = {}
    for (const [mutation, key] of Object.entries(table)) {
      mutations[mutation] = (state, payload) => {
        state[key] = payload === undefined ? (null as S[keyof S]) : payload
      }
    }
    return mutations as { [M in keyof T]: Setter<S, T[M]> }
  }
}
