import { useStore } from '@/store'
import { createGlobalState } from '@vueuse/core'
import { reactive, watch } from 'vue'

/**
 * The devices that this window uses, with either provider. An empty id, or that of a missing device, means the
 * system's default. The choice starts from the settings and follows them, since other windows change them too.
 */
export const useDeviceChoice = createGlobalState(() => {
  const { state } = useStore()
  const choice = reactive({
    microphone: '',
    speaker: '',
    video: '',
    /** 0 to 100. */
    microphoneVolume: 100,
    speakerVolume: 100,
    /** The computer's sound is sent along with the microphone's. */
    systemAudio: false,
  })
  for (const kind of ['microphone', 'speaker', 'video'] as const) {
    watch(
      () => state.normalSet[kind],
      deviceId => (choice[kind] = deviceId),
      { immediate: true },
    )
  }
  return choice
})
