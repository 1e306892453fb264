import { onScopeDispose } from 'vue'
import type { BusMessages } from './bus-messages'

type Topic = keyof BusMessages
type Handler<T extends Topic> = (message: BusMessages[T]) => void

/** The topics whose messages are commands. */
type CommandTopic = { [T in Topic]: BusMessages[T] extends { command: string } ? T : never }[Topic]
type CommandHandlers<T extends CommandTopic> = {
  [C in BusMessages[T]['command']]?: (val: Extract<BusMessages[T], { command: C }>['val']) => void
}

const handlers = new Map<Topic, readonly Handler<never>[]>()

/** Decouples the components of one page. Messages never leave the window. */
export const eventBus = {
  /** Listens until `off` or the returned function is called. */
  on<T extends Topic>(topic: T, handler: Handler<T>): () => void {
    handlers.set(topic, [...(handlers.get(topic) ?? []), handler])
    return () => eventBus.off(topic, handler)
  },

  /** Takes a topic's commands, until the calling component unmounts. */
  handle<T extends CommandTopic>(topic: T, commands: CommandHandlers<T>): void {
    const stop = eventBus.on(topic, message => {
      const { command, val } = message as { command: keyof typeof commands; val: never }
      commands[command]?.(val)
    })
    onScopeDispose(stop)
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
