/*
 * Runs trials of the speaker, microphone and camera on the window's engine and exposes their state
 * as refs. A start sets its flag only after the engine's call has returned, so a call that throws
 * leaves the test marked as off. While a flag is set, the engine's volume events feed the matching
 * level. Stopping goes through `stopTest`, which also runs for all three kinds when the component
 * unmounts.
 */
import { deployment } from '@/shared/deployment'
import { onBeforeUnmount, ref, type Ref } from 'vue'
import { getTrtcEngine, trtcEngine } from '../engine/trtc-engine'
import { tryEngine } from '../engine/try-engine'
import { useEngineEvent } from './use-engine-event'

type DeviceKind = 'speaker' | 'microphone' | 'video'

/** The tests of the device settings. The speaker's and the microphone's never run together. */
export function useDeviceTests(preview: Readonly<Ref<HTMLElement | null>>) {
  const startSpeaker = ref(false)
  const startMicroPhone = ref(false)
  const startVideo = ref(false)
  /** 0 to 100; -1 while the test is off. */
  const speakerLevel = ref(-1)
  const microphoneLevel = ref(-1)

  // Without the check, a volume that arrives after the stop would overwrite the -1.
  useEngineEvent('onTestSpeakerVolume', volume => startSpeaker.value && (speakerLevel.value = volume))
  useEngineEvent('onTestMicVolume', volume => startMicroPhone.value && (microphoneLevel.value = volume))

  /** Without a kind, it stops all. */
  function stopTest(kind?: DeviceKind): void {
    const stop = (own: DeviceKind, isRunning: Ref<boolean>, step: () => void) => {
      if (!isRunning.value || (kind && kind !== own)) return
      // Cleared before the engine is called, so the test counts as stopped even if that call
      // fails.
      isRunning.value = false
      void tryEngine('stopTest', step)
    }
    stop('speaker', startSpeaker, () => {
      speakerLevel.value = -1
      // With no engine there is nothing to stop, and the call is skipped.
      trtcEngine.value?.stopSpeakerDeviceTest()
    })
    stop('microphone', startMicroPhone, () => {
      microphoneLevel.value = -1
      trtcEngine.value?.stopMicDeviceTest()
    })
    stop('video', startVideo, () => trtcEngine.value?.stopCameraDeviceTest())
  }

  function toggleSpeakerTest(): void {
    if (startSpeaker.value) return stopTest('speaker')
    stopTest('microphone')
    void tryEngine('startSpeakerDeviceTest', () => {
      getTrtcEngine().startSpeakerDeviceTest(deployment.speakerTestSound)
      startSpeaker.value = true
    })
  }

  function toggleMicTest(): void {
    if (startMicroPhone.value) return stopTest('microphone')
    stopTest('speaker')
    void tryEngine('startMicDeviceTest', () => {
      getTrtcEngine().startMicDeviceTest(200)
      startMicroPhone.value = true
    })
  }

  function startVideoDeviceTest(): void {
    const view = preview.value
    // Acts as a switch: a second call stops the running test. Without a preview element it starts
    // nothing.
    if (startVideo.value || !view) return stopTest('video')
    void tryEngine('startVideoDeviceTest', () => {
      getTrtcEngine().startCameraDeviceTest(view)
      startVideo.value = true
    })
  }

  /** Leaves running only what belongs to the tab. The video tab switches the camera test. */
  function stopTargetDeviceTest(tab: 1 | 2): void {
    if (tab === 1) return stopTest('video')
    stopTest('speaker')
    stopTest('microphone')
    startVideoDeviceTest()
  }

  onBeforeUnmount(() => stopTest())

  return {
    startSpeaker,
    startMicroPhone,
    speakerLevel,
    microphoneLevel,
    toggleSpeakerTest,
    toggleMicTest,
    startVideoDeviceTest,
    stopTargetDeviceTest,
  }
}
