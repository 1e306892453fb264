import { eventBus } from '@/renderer/common/event-bus'
import { deployment } from '@/shared/deployment'
import { onScopeDispose, ref } from 'vue'
import { guarded } from '../engine/guarded'
import { rtcEngine } from '../engine/varizada-live'

export type AudioDevice = 'microphone' | 'speaker'

/** The tests of the microphone and the speaker. Only one runs at a time, and none outlives the component. */
export function useAudioTests() {
  const testing = ref<AudioDevice>()
  /** Of the device under test: 0 to 100, or -1 before the first report. */
  const level = ref(-1)

  function stopTest(): void {
    guarded('stopTest', () => {
      if (testing.value === 'microphone') rtcEngine.value?.stopMicDeviceTest()
      if (testing.value === 'speaker') rtcEngine.value?.stopPlaybackDeviceTest()
    })
    testing.value = undefined
    level.value = -1
  }

  function toggleTest(device: AudioDevice): void {
    const wasRunning = testing.value === device
    stopTest()
    if (wasRunning) return
    const result = guarded('startTest', () =>
      device === 'microphone'
        ? rtcEngine.value?.startMicDeviceTest()
        : rtcEngine.value?.startPlaybackDeviceTest(deployment.speakerTestSound),
    )
    if (result === 0) testing.value = device
  }

  eventBus.handle('LIVE_SETTING', {
    ReportMicVolume: ({ energy }) => testing.value === 'microphone' && (level.value = energy),
    ReportSpeakerVolume: ({ energy }) => testing.value === 'speaker' && (level.value = energy),
  })
  onScopeDispose(stopTest)

  return { testing, level, toggleTest }
}
