import type { LiveDevice } from '@/shared/records/live'
import { guarded } from '../engine/guarded'
import { rtcEngine } from '../engine/varizada-live'
import { changeSource, liveConfig } from '../source-config'

export type DeviceKind = 'camera' | 'microphone' | 'speaker'

const setters = {
  camera: 'setVideoDevice',
  microphone: 'setAudioRecordingDevice',
  speaker: 'setAudioPlaybackDevice',
} as const

/** Records the device and sets it on this window's engine. */
export function chooseDevice(kind: DeviceKind, deviceId: string): void {
  changeSource(kind, { deviceId })
  guarded(setters[kind], () => rtcEngine.value?.[setters[kind]](deviceId))
}

/** Settles on the engine's current device, else the recorded one, else the first. Returns its id. */
export function adoptDevice(kind: DeviceKind, devices: LiveDevice[], currentId?: string): string | null {
  const [first] = devices
  changeSource(kind, { canEnable: Boolean(first) })
  if (!first) return null
  if (currentId) {
    changeSource(kind, { deviceId: currentId })
    return currentId
  }
  const recorded = liveConfig()[kind].deviceId
  const { deviceId } = devices.find(device => device.deviceId === recorded) ?? first
  chooseDevice(kind, deviceId)
  return deviceId
}
