import { indexIpc } from '@/renderer/common/index-ipc'
import type { NormalSet } from '@/shared/records/settings'
import { useStore } from '@/store'
import { reactive } from 'vue'
import { getTrtcEngine } from '../engine/trtc-engine'
import { tryEngine } from '../engine/try-engine'
import { trtcDeviceMixin } from './trtc-device-mixin'
import { useEngineEvent } from './use-engine-event'

/** By the key under which `normalSet` stores the choice. */
const kinds = {
  speaker: { shown: 'speakerDeviceId', setDevice: 'setCurrentSpeakerDevice' },
  microphone: { shown: 'micDeviceId', setDevice: 'setCurrentMicDevice' },
  video: { shown: 'cameraDeviceId', setDevice: 'setCurrentCameraDevice' },
} as const
type Kind = keyof typeof kinds

const volumeSetters = {
  speakerVolume: 'setCurrentSpeakerVolume',
  microphoneVolume: 'setCurrentMicDeviceVolume',
} as const

/** The devices and volumes of the device settings. A choice goes to the engine, then into the settings. */
export function useDeviceSettings() {
  const { state, dispatch } = useStore()
  const devices = trtcDeviceMixin()
  const volumes = reactive({ speakerVolume: 20, microphoneVolume: 20 })

  // Only the changed keys: the whole record could undo a change that is not back from the main process yet.
  function changNormalSet(changes: Partial<NormalSet>): void {
    dispatch('setNormalSet', changes)
    indexIpc.updateNormalSet(changes)
  }

  function chooseDevice(kind: Kind, deviceId: string): void {
    if (!deviceId) return
    const { shown, setDevice } = kinds[kind]
    devices[shown] = deviceId
    void tryEngine(setDevice, () => {
      getTrtcEngine()[setDevice](deviceId)
      changNormalSet({ [kind]: deviceId })
    })
  }

  function changeVolume(key: keyof typeof volumes, volume: number): void {
    volumes[key] = volume
    void tryEngine(volumeSetters[key], () => {
      getTrtcEngine()[volumeSetters[key]](volume)
      changNormalSet({ [key]: volume })
    })
  }

  // In a lesson, nobody else reports a plugged or pulled device before the meeting has started.
  useEngineEvent('onDeviceChange', () => state.lesson && void devices.updateDeviceList())

  return { devices, volumes, chooseDevice, changeVolume }
}
