import { onScopeDispose, shallowRef } from 'vue'

export interface MeetingDevice {
  deviceId: string
  deviceName: string
}

/** What the bar's device menus show and change. The lists and ids must be reactive. */
export interface MeetingDevices {
  micList: MeetingDevice[]
  speakerList: MeetingDevice[]
  cameraList: MeetingDevice[]
  micDeviceId: string
  speakerDeviceId: string
  cameraDeviceId: string
  initDevices: () => void
  setCurrentMicDevice: (deviceId: string) => void
  setCurrentSpeakerDevice: (deviceId: string) => void
  setCurrentCameraDevice: (deviceId: string) => void
  /** Reads the cameras and the selected one again. */
  getCurrentCameraDevice: () => void
}

export const meetingDevices = shallowRef<MeetingDevices>()

/** For the meeting's layer: supplies the devices until it unmounts. */
export function provideMeetingDevices(devices: MeetingDevices): void {
  meetingDevices.value = devices
  onScopeDispose(() => (meetingDevices.value = undefined))
}
