import type { AgentSkin } from '@/shared/ai-constants'
import type { MicrophoneLevel } from '@/shared/process-messages'
import type { TTSAudioPlayConfig } from '@/shared/records/ai'
import type { InjectionKey, Ref } from 'vue'

/** What the float layer provides to its views. */
export const playConfigKey: InjectionKey<Readonly<Ref<TTSAudioPlayConfig | undefined>>> =
  Symbol('TTSAudioPlayConfig')
/** The latest report on the microphone. */
export const microphoneInfoKey: InjectionKey<Readonly<Ref<MicrophoneLevel | undefined>>> =
  Symbol('microphoneInfo')
export const skinKey: InjectionKey<AgentSkin> = Symbol('LECTURE_ASSISTANT_SKIN_KEY')
