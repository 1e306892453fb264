/*
 * Passes each AI message of the add-in to the handler listed under its `op`; an `op` without a
 * handler is ignored.
 */
import type { FromAddin } from '@/shared/addin-messages'
import { assistantMessages } from './assistant-messages'
import type { PipeServer } from './pipe-server'
import { questionMessages } from './question-messages'

export type AddinHandlers = { [Op in FromAddin['op']]?: (message: FromAddin<Op>) => unknown }

/**
 * The assistant's handlers are spread last and win if both tables have the same `op`.
 */
const handlers: AddinHandlers = { ...questionMessages, ...assistantMessages }

/** Hands the add-in's AI messages to the windows that they are for. */
export function registerGlobalEvent(link: PipeServer): void {
  link.on('ai-addin-msg', message => {
    // An exception must not travel back into the code that emitted the event.
    try {
      handlers[message.op]?.(message as never)
    } catch (error) {
      console.error('[ai-addin-msg] exception:%s', error)
    }
  })
}
