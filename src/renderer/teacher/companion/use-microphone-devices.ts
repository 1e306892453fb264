import { useEventListener } from '@vueuse/core'
import { ref, shallowRef } from 'vue'

/** An audio input. `deviceName` is its label under the name that the live broadcast uses. */
export type MicrophoneEntry = Pick<MediaDeviceInfo, 'deviceId' | 'label' | 'groupId' | 'kind'> & {
  deviceName: string
}

/** The microphones to choose from, without the system's entries for a role and without virtual ones. */
export function listMicrophones(devices: readonly MediaDeviceInfo[]) {
  const inputs = devices
    .filter(({ kind, label }) => kind === 'audioinput' && !label.includes('Virtual'))
    .filter(({ deviceId }) => deviceId && deviceId !== 'communications')
    .map(({ deviceId, label, groupId, kind }) => ({ deviceId, label, groupId, kind, deviceName: label }))
  const standard = inputs.find(({ deviceId }) => deviceId === 'default')
  const list = [
    ...new Map(
      inputs.filter(input => input !== standard).map(input => [input.deviceId, input] as const),
    ).values(),
  ]
  return { list, standardId: standard && list.find(({ groupId }) => groupId === standard.groupId)?.deviceId }
}

export function useMicrophoneDevices() {
  const micDeviceList = shallowRef<MicrophoneEntry[]>([])
  /** The id of the microphone that is marked as current. */
  const currDevice = ref('default')
  let follows = false

  async function refresh(): Promise<void> {
    const devices = await navigator.mediaDevices.enumerateDevices().catch(() => [])
    if (devices.length === 0) return
    const { list, standardId } = listMicrophones(devices)
    micDeviceList.value = list
    if (standardId) currDevice.value = standardId
  }

  /** Lists the devices now and at each change. */
  function initDevice(): void {
    void refresh()
    follows = true
  }
  useEventListener(navigator.mediaDevices, 'devicechange', () => void (follows && refresh()))

  return { micDeviceList, currDevice, initDevice }
}
