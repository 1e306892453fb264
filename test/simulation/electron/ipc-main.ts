/*
 * Keeps at most one handler for each channel and, when asked, runs it with the event followed by
 * the arguments.
 */
import { Emitter } from '@/shell/chromium/events'

type Handler = (event: unknown, ...args: unknown[]) => unknown

export class PlayedIpcMain extends Emitter {
  private readonly handlers = new Map<string, Handler>()

  handle(channel: string, handler: Handler): void {
    if (this.handlers.has(channel)) throw new Error(`Attempted to register a second handler for '${channel}'`)
    this.handlers.set(channel, handler)
  }

  /**
   * Being async, it reports a missing or throwing handler as a rejected promise.
   */
  async answer(channel: string, event: unknown, args: unknown[]): Promise<unknown> {
    const handler = this.handlers.get(channel)
    if (!handler) throw new Error(`No handler registered for '${channel}'`)
    return handler(event, ...args)
  }
}
