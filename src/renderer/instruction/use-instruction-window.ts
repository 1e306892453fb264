import { bridge } from '@/renderer/common/bridge'
import type { ProcessMessage } from '@/shared/process-messages'
import type { Id } from '@/shared/records/id'
import { onMounted, onScopeDispose, ref } from 'vue'
import { useRoute, useRouter } from 'vue-router'

/** What both pages of the window do: they follow the companion's agent and go where they are sent. */
export function useInstructionWindow(onMessage?: (message: ProcessMessage<'instruction'>) => void) {
  const router = useRouter()
  const { id } = useRoute().query
  const agentId = ref<Id | undefined>(typeof id === 'string' && id ? id : undefined)

  function onProcessMessage(message: ProcessMessage<'instruction'>): void {
    if (message.op === 'currentAgent' || message.op === 'changeAgent') {
      agentId.value = message.data.id || agentId.value
    } else if (message.op === 'routeTo') {
      void router.replace({ name: message.data.router })
    } else {
      onMessage?.(message)
    }
  }

  onScopeDispose(
    bridge.on('message-from-process', message => onProcessMessage(message as ProcessMessage<'instruction'>)),
  )
  // The companion answers it with its agent.
  onMounted(() => bridge.send('assistant-instruction-ready'))
  return { agentId }
}
