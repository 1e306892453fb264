import type { ProcessMessage } from '@/shared/process-messages'
import { onScopeDispose } from 'vue'
import { bridge } from './bridge'

type Receiver = 'main' | 'lecture-assistant' | 'instruction' | 'screenshot'

/** What a window does with the messages of other windows, by their `op`. */
export type ProcessHandlers<Window extends Receiver> = {
  [Op in ProcessMessage<Window>['op']]?: (data: Extract<ProcessMessage<Window>, { op: Op }>['data']) => void
}

/** Takes what other windows send to this one, until the calling component unmounts. */
export function onProcessMessages<Window extends Receiver>(handlers: ProcessHandlers<Window>): void {
  onScopeDispose(
    bridge.on('message-from-process', ({ op, data }) =>
      (handlers as Partial<Record<string, (data: unknown) => void>>)[op]?.(data),
    ),
  )
}
