/*
 * Reads the device lists and the devices in use from the engine into one reactive object, then
 * passes the ids on to the settings and the two `canEnable` flags to the meeting record. Ids also
 * come back the other way: watchers copy a microphone or camera chosen elsewhere from the settings
 * into the object. The setters go straight to the engine and leave the settings alone. It has to
 * be called within a Vue scope, whose end removes the engine listener.
 */
import type { NormalSet } from '@/shared/records/settings'
import { useStore } from '@/store'
import { onScopeDispose, reactive, watch } from 'vue'
import type { DeviceEntry, TrtcEngine } from '../engine/engine-types'
import { getTrtcEngine } from '../engine/trtc-engine'

/** The window's microphones, speakers and cameras, kept in step with the settings and the meeting record. */
export function trtcDeviceMixin() {
  const { state, dispatch } = useStore()
  let followedEngine: TrtcEngine | undefined

  const devices = reactive({
    /** Each list is the last one that was not empty. */
    micList: [] as DeviceEntry[],
    speakerList: [] as DeviceEntry[],
    cameraList: [] as DeviceEntry[],
    /** Empty while none is known. */
    micDeviceId: '',
    speakerDeviceId: '',
    cameraDeviceId: '',
    canEnableMic: true,
    canEnableCamera: true,
    initDevices,
    updateDeviceList,
    getCurrentCameraDevice,
    setCurrentMicDevice: (deviceId: string) => choose('setCurrentMicDevice', 'micDeviceId', deviceId),
    setCurrentSpeakerDevice: (deviceId: string) =>
      choose('setCurrentSpeakerDevice', 'speakerDeviceId', deviceId),
    setCurrentCameraDevice: (deviceId: string) =>
      choose('setCurrentCameraDevice', 'cameraDeviceId', deviceId),
  })

  /** In a lesson the lists are read again when `devicesUpdateTimes` is raised, not on the engine's event. */
  async function initDevices(): Promise<void> {
    try {
      const engine = getTrtcEngine()
      if (!state.lesson?.lessonId) {
        // Remembered so that the listener is later taken off the very engine it was put on.
        followedEngine = engine
        engine.on('onDeviceChange', onDeviceChange)
      }
      await updateDeviceList()
    } catch (error) {
      console.error('[initDevices] exception:%s', error)
    }
  }

  function onDeviceChange(): void {
    void updateDeviceList()
  }

  async function updateDeviceList(): Promise<void> {
    try {
      const engine = getTrtcEngine()
      // A kind without a device contributes no key, so its stored id survives: with no camera,
      // only `microphone` and `speaker` are dispatched. If a read throws, nothing is dispatched,
      // though lists read before it have already changed.
      const inUse = {
        ...(await readMicrophones(engine)),
        ...(await readSpeakers(engine)),
        ...(await readCameras(engine)),
      }
      dispatch('setNormalSet', inUse)
      // Taken after the reads, which set both flags.
      const { canEnableMic, canEnableCamera } = devices
      dispatch('changeMeeting', { canEnableMic, canEnableCamera })
    } catch (error) {
      console.error('[updateDeviceList] exception:%s', error)
    }
  }

  async function getCurrentCameraDevice(): Promise<void> {
    try {
      dispatch('setNormalSet', await readCameras(getTrtcEngine()))
    } catch {
      // The lists stay as they were.
    }
  }

  async function readMicrophones(engine: TrtcEngine): Promise<Partial<NormalSet>> {
    const list = await engine.getMicDevicesList()
    // Set before the early return: pulling out the last microphone clears the flag while `micList`
    // keeps its entries.
    devices.canEnableMic = list.length > 0
    if (list.length === 0) return {}
    devices.micList = list
    const deviceId = (await engine.getCurrentMicDevice())?.deviceId
    return deviceId ? { microphone: (devices.micDeviceId = deviceId) } : {}
  }

  async function readSpeakers(engine: TrtcEngine): Promise<Partial<NormalSet>> {
    const list = await engine.getSpeakerDevicesList()
    if (list.length === 0) return {}
    devices.speakerList = list
    const deviceId = (await engine.getCurrentSpeakerDevice())?.deviceId
    return deviceId ? { speaker: (devices.speakerDeviceId = deviceId) } : {}
  }

  async function readCameras(engine: TrtcEngine): Promise<Partial<NormalSet>> {
    const list = await engine.getCameraDevicesList()
    devices.canEnableCamera = list.length > 0
    if (list.length === 0) return {}
    devices.cameraList = list
    const deviceId = (await engine.getCurrentCameraDevice())?.deviceId
    return deviceId ? { video: (devices.cameraDeviceId = deviceId) } : {}
  }

  function choose(
    operation: 'setCurrentMicDevice' | 'setCurrentSpeakerDevice' | 'setCurrentCameraDevice',
    shown: 'micDeviceId' | 'speakerDeviceId' | 'cameraDeviceId',
    deviceId: string,
  ): void {
    try {
      // The engine comes first, so when it throws, the shown id stays as it was.
      getTrtcEngine()[operation](deviceId)
      devices[shown] = deviceId
    } catch (error) {
      console.error(`[${operation}] exception:%s`, error)
    }
  }

  // An empty id is passed over and the last known camera stays shown.
  watch(
    () => state.normalSet.video,
    deviceId => deviceId && (devices.cameraDeviceId = deviceId),
  )
  watch(
    () => state.normalSet.microphone,
    deviceId => deviceId && (devices.micDeviceId = deviceId),
  )
  // Not immediate, so a count that was already there when the mixin was created triggers no
  // reading.
  watch(
    () => state.normalSet.devicesUpdateTimes,
    times => times && onDeviceChange(),
  )
  onScopeDispose(() => followedEngine?.off('onDeviceChange', onDeviceChange))

  return devices
}
