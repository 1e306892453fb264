/*
 * Derives plug, unplug and default-device events by comparing successive lists from the browser,
 * which itself only signals that something changed. `watchDevices` keeps the last known list and
 * passes it with a fresh one to `deviceChanges`, whose tuples go to the callback one by one.
 */
import { MediaDeviceState, MediaDeviceType, type EngineDevice } from '@/shared/live-engine'
import type { EngineEvents } from './engine-types'

type Device = Pick<MediaDeviceInfo, 'deviceId' | 'groupId' | 'kind' | 'label'>
type DeviceChange = EngineEvents['audioDeviceStateChanged']

/** The local storage entry with the chosen camera, microphone and speaker. */
export const deviceChoiceKey = 'LiveEngineDevices'

const deviceTypes = {
  audioinput: MediaDeviceType.kMediaDeviceTypeAudioRecording,
  audiooutput: MediaDeviceType.kMediaDeviceTypeAudioPlayback,
  videoinput: MediaDeviceType.kMediaDeviceTypeVideoCapture,
}

const defaultChanges = {
  audioinput: MediaDeviceState.kMediaDeviceStateAudioDefaultInputDeviceChanged,
  audiooutput: MediaDeviceState.kMediaDeviceStateAudioDefaultOutputDeviceChanged,
}

export const toEngineDevice = (device: { deviceId: string; deviceName: string }): EngineDevice => ({
  device_id: device.deviceId,
  device_name: device.deviceName,
  device_state: MediaDeviceState.kMediaDeviceStatePlugged,
})

/** The real device behind the browser's entry "default". */
function defaultOf(devices: Device[], kind: MediaDeviceKind): Device | undefined {
  const ofKind = devices.filter(device => device.kind === kind)
  // Without a "default" entry the group is undefined, no device matches, and no default is
  // reported.
  const group = ofKind.find(({ deviceId }) => deviceId === 'default')?.groupId
  // "default" and "communications" are aliases for real devices, so they are passed over even when
  // their group matches.
  return ofKind.find(
    ({ deviceId, groupId }) => groupId === group && deviceId !== 'default' && deviceId !== 'communications',
  )
}

/** What happened between two device lists. A new default comes last, when its device is known. */
export function deviceChanges(before: Device[], after: Device[]): DeviceChange[] {
  // Kind and id are compared together, because entries such as "default" occur under more than one
  // kind.
  const missingIn = (list: Device[]) => (device: Device) =>
    !list.some(({ kind, deviceId }) => kind === device.kind && deviceId === device.deviceId)
  const change = ({ deviceId, label, kind }: Device, state: MediaDeviceState): DeviceChange => [
    deviceId,
    label,
    deviceTypes[kind],
    state,
  ]
  return [
    ...before.filter(missingIn(after)).map(each => change(each, MediaDeviceState.kMediaDeviceStateUnplugged)),
    ...after.filter(missingIn(before)).map(each => change(each, MediaDeviceState.kMediaDeviceStatePlugged)),
    ...(['audioinput', 'audiooutput'] as const).flatMap(kind => {
      // If no default is left, nothing is reported. A change from laptop to headset gives one
      // entry, for the headset.
      const now = defaultOf(after, kind)
      return now && now.deviceId !== defaultOf(before, kind)?.deviceId
        ? [change(now, defaultChanges[kind])]
        : []
    }),
  ]
}

/** Reports plugged and unplugged devices until the signal aborts. */
export function watchDevices(report: (change: DeviceChange) => void, signal: AbortSignal): void {
  const list = () => navigator.mediaDevices.enumerateDevices().catch(() => [])
  let known = list()
  function onChange(): void {
    // Changes are chained, so each is compared with the list its predecessor left, even when
    // several signals come quickly.
    known = known.then(async before => {
      const after = await list()
      // Checked after the wait, since the signal may abort while the devices are being listed.
      if (!signal.aborted) deviceChanges(before, after).forEach(report)
      return after
    })
  }
  navigator.mediaDevices.addEventListener('devicechange', onChange, { signal })
}
