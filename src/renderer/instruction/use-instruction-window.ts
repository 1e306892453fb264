import { bridge } from '@/renderer/common/bridge'
import { onProcessMessages } from '@/renderer/common/process-messages'
import type { Id } from '@/shared/records/id'
import { onMounted, ref } from 'vue'
import { useRoute, useRouter } from 'vue-router'

/** What both pages of the window do: they follow the companion's agent and go where they are sent. */
export function useInstructionWindow() {
  const router = useRouter()
  const { id } = useRoute().query
  const agentId = ref<Id | undefined>(typeof id === 'string' && id ? id : undefined)
  const followAgent = (agent: { id?: Id }) => void (agentId.value = agent.id || agentId.value)

  onProcessMessages<'instruction'>({
    currentAgent: followAgent,
    changeAgent: followAgent,
    routeTo: ({ router: name }) => void router.replace({ name }),
  })
  // The companion answers it with its agent.
  onMounted(() => bridge.send('assistant-instruction-ready'))
  return { agentId }
}
