import type { BusMessages } from './bus-messages'

type Topic = keyof BusMessages
type Handler<T extends Topic> = (message: BusMessages[T]) => void

const handlers = new Map<Topic, readonly Handler<never>[]>()

/** Decouples the components of one page. Messages never leave the window. */
export const eventBus = {
  /** Listens until `off` or the returned function is called. */
  on<T extends Topic>(topic: T, handler: Handler<T>): () => void {
    handlers.set(topic, [...(handlers.get(topic) ?? []), handler])
    return () => eventBus.off(topic, handler)
  },

  off<T extends Topic>(topic: T, handler: Handler<T>): void {
    handlers.set(topic, handlers.get(topic)?.filter(other => other !== handler) ?? [])
  },

  /** Synchronous. A handler that throws does not affect the others. */
  emit<T extends Topic>(topic: T, message: BusMessages[T]): void {
    for (const handler of handlers.get(topic) ?? []) {
      try {
        ;(handler as Handler<T>)(message)
      } catch (error) {
        console.error(`[${topic}] exception:%s`, error)
      }
    }
  },
}
