import type { EventEmitter } from 'node:events'

/** Listens to several events of one source until the returned function is called. */
export function subscribe(
  source: EventEmitter,
  listeners: Record<string, (...args: never[]) => void>,
): () => void {
  const all = Object.entries(listeners) as [string, (...args: unknown[]) => void][]
  for (const [event, listener] of all) source.on(event, listener)
  return () => {
    for (const [event, listener] of all) source.off(event, listener)
  }
}
