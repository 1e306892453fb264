/**
 * Keeps a set of listeners for each event name and calls them synchronously in the order they were
 * added. Because it is a set, adding the same function twice to a name still runs it once.
 */
type Listener<Args extends unknown[]> = (...args: Args) => void

/** Typed events. A listener that throws is logged, and the others still run. */
export class Emitter<Events extends { [Name in keyof Events]: unknown[] }> {
  private listeners: { [Name in keyof Events]?: Set<Listener<Events[Name]>> } = {}

  on<Name extends keyof Events>(name: Name, listener: Listener<Events[Name]>): void {
    ;(this.listeners[name] ??= new Set()).add(listener)
  }

  off<Name extends keyof Events>(name: Name, listener: Listener<Events[Name]>): void {
    this.listeners[name]?.delete(listener)
  }

  emit<Name extends keyof Events>(name: Name, ...args: Events[Name]): void {
    // Loops over a copy, so listeners may add or remove others meanwhile; changes count from the
    // next emit.
    for (const listener of [...(this.listeners[name] ?? [])]) {
      try {
        listener(...args)
      } catch (error) {
        console.error(`[${String(name)}] exception:%s`, error)
      }
    }
  }

  removeAllListeners(name?: keyof Events): void {
    if (name === undefined) this.listeners = {}
    else delete this.listeners[name]
  }
}
