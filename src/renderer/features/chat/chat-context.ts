import type { AgentCategory } from '@/shared/ai-constants'
import type { AIAgent, TTSAudioPlayConfig } from '@/shared/records/ai'
import { computed, inject, provide, unref, type ComputedRef, type Ref } from 'vue'

/** What an AI page gives to the chat components below it. */
interface ChatContext {
  category: AgentCategory
  /** Uploads and sharing name it. */
  agent?: Ref<AIAgent | null | undefined>
  /** Only if replies can be read aloud. */
  playback?: Ref<TTSAudioPlayConfig>
}

export function provideChat({ category, agent, playback }: ChatContext): void {
  provide('AgentCapability', category)
  if (agent) provide('activeAgent', agent)
  if (playback) provide('TTSAudioPlayConfig', playback)
}

/** Call it during setup. */
export function useChatContext(): {
  category: AgentCategory | undefined
  agent: ComputedRef<AIAgent | null | undefined>
  playback: ComputedRef<TTSAudioPlayConfig | undefined>
} {
  const agent = inject<ChatContext['agent']>('activeAgent', undefined)
  const playback = inject<ChatContext['playback']>('TTSAudioPlayConfig', undefined)
  return {
    category: inject<AgentCategory>('AgentCapability'),
    agent: computed(() => unref(agent)),
    playback: computed(() => unref(playback)),
  }
}
