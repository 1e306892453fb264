import type { LiveDevice } from '@/shared/records/live'
import { useStore } from '@/store'
import type { LiveConfig } from '@/store/modules/live'
import { guarded } from '../engine/guarded'
import { rtcEngine } from '../engine/varizada-live'

export type DeviceKind = 'camera' | 'microphone' | 'speaker'

const setters = {
  camera: 'setVideoDevice',
  microphone: 'setAudioRecordingDevice',
  speaker: 'setAudioPlaybackDevice',
} as const

export function recordDevice(kind: DeviceKind, changes: Partial<LiveConfig[DeviceKind]>): void {
  const { state, dispatch } = useStore()
  dispatch('live/setVarizadaConfig', { [kind]: { ...state.live.varizadaConfig[kind], ...changes } })
}

/** Records the device and sets it on this window's engine. */
export function chooseDevice(kind: DeviceKind, deviceId: string): void {
  recordDevice(kind, { deviceId })
  guarded(setters[kind], () => rtcEngine.value?.[setters[kind]](deviceId))
}

/** Settles on the engine's current device, else the recorded one, else the first. Returns its id. */
export function adoptDevice(kind: DeviceKind, devices: LiveDevice[], currentId?: string): string | null {
  const [first] = devices
  recordDevice(kind, { canEnable: Boolean(first) })
  if (!first) return null
  if (currentId) {
    recordDevice(kind, { deviceId: currentId })
    return currentId
  }
  const recorded = useStore().state.live.varizadaConfig[kind].deviceId
  const { deviceId } = devices.find(device => device.deviceId === recorded) ?? first
  chooseDevice(kind, deviceId)
  return deviceId
}
