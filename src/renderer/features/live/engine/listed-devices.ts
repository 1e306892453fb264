import type { EngineDevice } from '@/shared/live-engine'
import type { LiveDevice } from '@/shared/records/live'

export type ListedDevice = Required<LiveDevice>

/** The engine's device records, as the pickers and the store hold them. */
export const listedDevices = (devices: EngineDevice[]): ListedDevice[] =>
  devices.map(device => ({
    deviceId: device.device_id,
    deviceName: device.device_name,
    deviceState: device.device_state,
  }))
