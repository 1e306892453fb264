import type { EngineDevice } from '@/shared/live-engine'
import type { LiveDevice } from '@/shared/records/live'

export type ListedDevice = Required<LiveDevice>

/** An engine's device record, as the pickers and the store hold it. */
export const toLiveDevice = ({ device_id, device_name, device_state }: EngineDevice): ListedDevice => ({
  deviceId: device_id,
  deviceName: device_name,
  deviceState: device_state,
})
