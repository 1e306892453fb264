/*
 * Routes messages from another process to the handler filed under their `op`, for as long as the
 * effect scope that was active at the call lives.
 */
import { bridge } from '@/renderer/common/bridge'
import type { ProcessMessage } from '@/shared/process-messages'
import { onScopeDispose } from 'vue'

type Message = ProcessMessage<'main'>
export type CompanionHandlers = {
  [Op in Message['op']]?: (data: Extract<Message, { op: Op }>['data']) => void
}

/** Takes what the companion's window reports, until the calling component unmounts. */
export function onCompanionMessages(handlers: CompanionHandlers): void {
  onScopeDispose(
    bridge.on('message-from-process', message => {
      const handler = handlers[message.op as Message['op']] as ((data: unknown) => void) | undefined
      // A report without data reaches no handler, even if its `op` has one.
      if (message.data) handler?.(message.data)
    }),
  )
}
