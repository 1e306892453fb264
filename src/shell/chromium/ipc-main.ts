/*
 * Routes messages from pages to the main process in two ways. One-way messages are emitted as
 * events, to however many listeners a channel has, while an invocation goes to the single handler
 * in `handlers` and returns its result.
 */
import type { IpcMain, IpcMainEvent, IpcMainInvokeEvent } from 'electron'
import type { EventEmitter } from 'node:events'
import { Emitter } from './events'

type Handler = (event: IpcMainInvokeEvent, ...args: never[]) => unknown

const handlers = new Map<string, Handler>()

class ShellIpcMain extends Emitter implements Partial<Omit<IpcMain, keyof EventEmitter>> {
  handle(channel: string, listener: Handler): void {
    if (handlers.has(channel)) throw new Error(`Attempted to register a second handler for '${channel}'`)
    handlers.set(channel, listener)
  }
}

/**
 * Zero lifts Node's limit on listeners before it warns.
 */
export const ipcMain = new ShellIpcMain().setMaxListeners(0)

export function deliver(channel: string, event: IpcMainEvent, args: unknown[]): void {
  ipcMain.emit(channel, event, ...args)
}

/**
 * Being async, it turns a missing handler or a synchronous throw into a rejection.
 */
export async function answerInvoke(
  channel: string,
  event: IpcMainInvokeEvent,
  args: unknown[],
): Promise<unknown> {
  const handler = handlers.get(channel)
  if (!handler) throw new Error(`No handler registered for '${channel}'`)
  return handler(event, ...(args as never[]))
}
