// The store's lists of devices and displays: filled from the engine, and kept current as devices come and go.
import { bridge } from '@/renderer/common/bridge'
import { eventBus } from '@/renderer/common/event-bus'
import { toLiveDevice } from '@/renderer/features/live/engine/live-device'
import { rtcEngine, varizadaLive, type VarizadaLive } from '@/renderer/features/live/engine/varizada-live'
import { changeSource, isLiving, liveConfig } from '@/renderer/features/live/source-config'
import { i18n } from '@/renderer/ui/i18n'
import { MediaDeviceState, MediaDeviceType, screenError, type CaptureRecord } from '@/shared/live-engine'
import type { LiveDevice, LiveDisplay } from '@/shared/records/live'
import { useStore } from '@/store'
import type { LiveConfig } from '@/store/modules/live'

const toLiveDisplay = (
  { capture_id, display_id, window_name, app_name }: CaptureRecord,
  index: number,
): LiveDisplay => ({
  captureId: capture_id,
  displayId: display_id,
  windowName: window_name,
  appName: app_name,
  name: `${i18n.t('live.Desktop')}${index + 1}`,
})

/** Lists the displays, also for the menu. */
export function listDisplays(): Promise<LiveDisplay[]> {
  return new Promise(resolve => {
    if (!rtcEngine.value) return resolve([])
    rtcEngine.value.getScreenDisplaysInfo((success, records) => {
      const displays = success ? records.map(toLiveDisplay) : []
      if (displays.length) useStore().dispatch('live/setDisplays', displays)
      resolve(displays)
    })
  })
}

/** The display with the lesson's window. Undefined if it has only just been connected. */
const currentDisplay = (displays: LiveDisplay[]) =>
  displays.find(({ displayId }) => displayId === String(useStore().state.mainDisplayId))

/** The display that shows the lesson. Another may hold the teacher's notes. */
export const lessonDisplay = (displays: LiveDisplay[]) => currentDisplay(displays) ?? displays[0]

/** The live shows the lesson's display unless the teacher has chosen another. */
function followLesson(display?: LiveDisplay): void {
  const { captureId, enable, isChosen } = liveConfig().screen
  if (!display || isChosen || display.captureId === captureId) return
  // The class sees the last picture until there is one of the new display.
  if (enable) varizadaLive.value?.setScreenShare(display.captureId)
  changeSource('screen', { captureId: display.captureId })
}

/** The displays have changed, or the lesson has moved to another. */
export async function refreshDisplays(): Promise<void> {
  const before = useStore().state.live.displays
  // Until the new list is there, the class would see what the lesson has covered.
  followLesson(currentDisplay(before))
  const displays = await listDisplays()
  const { captureId, enable, isChosen, isGone } = liveConfig().screen
  const isIn = (list: LiveDisplay[]) => list.some(display => display.captureId === captureId)
  if (isGone && isIn(displays)) {
    changeSource('screen', { isGone: false })
    return eventBus.emit('LIVE_SETTING', { command: 'EnableScreen', val: { enable: true } })
  }
  const isUnplugged = displays.length > 0 && isIn(before) && !isIn(displays)
  if (!isUnplugged) return followLesson(currentDisplay(displays))
  if (isChosen && enable) {
    // No other may take its place, as it could show what the class must not see.
    const val = { errCode: screenError, errMsg: i18n.t('live.ErrorScreenCapture') }
    eventBus.emit('LIVE_SETTING', { command: 'LiveError', val })
  } else if (!isGone) {
    changeSource('screen', { isChosen: false })
    followLesson(lessonDisplay(displays))
  }
}

/** Lists the displays and starts capturing the lesson's. Returns the settings that are then in force. */
export async function initScreenRecord(
  engine: VarizadaLive,
  screen: LiveConfig['screen'],
): Promise<LiveConfig['screen']> {
  const displays = await listDisplays()
  const shown = lessonDisplay(displays)
  if (!shown) return { ...screen, enable: false }
  const wantsSound = bridge.platform === 'win32' || screen.enableSystemAudio
  const enableSystemAudio = wantsSound && engine.getRtcEngine()?.enableAudioInternalRecording() === 0
  if (screen.enable) engine.setScreenShare(shown.captureId)
  // An id that was stored earlier may name a display or a window that is gone.
  return { ...screen, enableSystemAudio, captureId: shown.captureId, isChosen: false, isGone: false }
}

/** Lists the cameras, chooses one and switches it on if it is enabled. Returns the settings in force. */
export async function initCameras(
  engine: VarizadaLive,
  camera: LiveConfig['camera'],
): Promise<LiveConfig['camera']> {
  const cameras = await engine.getVideoDevices()
  useStore().dispatch('live/setVideoDevices', cameras.map(toLiveDevice))
  const [first] = cameras
  if (!first) return { ...camera, enable: false, canEnable: false }

  let deviceId = (await engine.getCurrentVideoDevice())?.device_id
  if (!deviceId) {
    deviceId = (cameras.find(({ device_id }) => device_id === camera.deviceId) ?? first).device_id
    engine.getRtcEngine()?.setVideoDevice(deviceId)
  }
  if (camera.enable) engine.getRtcEngine()?.enableLocalVideo()
  return { ...camera, canEnable: true, deviceId }
}

/** Looks once more for a camera that was slow to appear. */
export async function refreshCameraDevices(): Promise<void> {
  const cameras = await varizadaLive.value?.getVideoDevices()
  if (!cameras?.length) return
  useStore().dispatch('live/setVideoDevices', cameras.map(toLiveDevice))
  changeSource('camera', { canEnable: true })
}

/** Lists the microphones and switches the capture on or off. Returns the settings in force. */
export async function initMicrophones(
  engine: VarizadaLive,
  microphone: LiveConfig['microphone'],
): Promise<LiveConfig['microphone']> {
  const microphones = await engine.getAudioRecordingDevices()
  useStore().dispatch('live/setAudioDevices', microphones.map(toLiveDevice))
  if (!microphones.length) {
    // During a live, one that is plugged in starts switched off.
    engine.getRtcEngine()?.disableLocalAudio()
    return { ...microphone, canEnable: false }
  }

  const current = await engine.getCurrentAudioRecordingDevice()
  if (microphone.enable) engine.getRtcEngine()?.enableLocalAudio()
  else engine.getRtcEngine()?.disableLocalAudio()
  return { ...microphone, canEnable: true, deviceId: current?.device_id ?? microphone.deviceId }
}

/** Lists the speakers and notes the one in use. */
export async function initSpeakers(): Promise<void> {
  const engine = varizadaLive.value
  if (!engine) return
  const speakers = await engine.getAudioPlaybackDevices()
  const current = speakers.length > 1 ? await engine.getCurrentAudioPlaybackDevice() : speakers[0]
  if (engine !== varizadaLive.value) return
  useStore().dispatch('live/setSpeakerDevices', speakers.map(toLiveDevice))
  const deviceId = current?.device_id ?? liveConfig().speaker.deviceId
  changeSource('speaker', { canEnable: speakers.length > 0, deviceId })
}

/** The engine follows a choice in the settings window by itself; this makes the menus show it. */
export async function noteDevicesInUse(): Promise<void> {
  const engine = varizadaLive.value
  if (!engine) return
  const inUse = [
    ['camera', await engine.getCurrentVideoDevice()],
    ['microphone', await engine.getCurrentAudioRecordingDevice()],
    ['speaker', await engine.getCurrentAudioPlaybackDevice()],
  ] as const
  for (const [source, device] of inUse) {
    if (device && device.device_id !== liveConfig()[source].deviceId)
      changeSource(source, { deviceId: device.device_id })
  }
}

/** The lecture companion's speech recognition follows the system's microphone. */
function onDefaultMicrophoneChange(deviceId: string): void {
  const device = useStore().state.live.audioDevices?.find(other => other.deviceId === deviceId)
  if (device) eventBus.emit('LESSON', { command: 'SWITCH_MICROPHONE', val: { ...device } })
}

/** The companion knows its microphone by the browser's label, which may be longer or shorter than the name. */
export function setMicrophoneByAssistant({ label }: { label: string }): void {
  const matches = ({ deviceName }: LiveDevice) =>
    label && deviceName && (deviceName.includes(label) || label.includes(deviceName))
  const deviceId = useStore().state.live.audioDevices?.find(matches)?.deviceId
  if (!deviceId) return
  rtcEngine.value?.setAudioRecordingDevice(deviceId)
  changeSource('microphone', { deviceId })
}

type DeviceChange = LiveDevice & { deviceType: MediaDeviceType; deviceState: MediaDeviceState }

/** A device was plugged in or unplugged, or became the system's default. */
export function updateDeviceList({ deviceType, ...device }: DeviceChange): void {
  const { dispatch } = useStore()
  const { deviceId, deviceState } = device
  const isPlugged = deviceState === MediaDeviceState.kMediaDeviceStatePlugged
  const isUnplugged = deviceState === MediaDeviceState.kMediaDeviceStateUnplugged
  const { microphone, camera } = liveConfig()

  if (deviceType === MediaDeviceType.kMediaDeviceTypeAudioRecording) {
    if (isPlugged) {
      dispatch('live/addAudioDevice', device)
      void noteDevicesInUse()
    }
    if (isPlugged && !microphone.canEnable) {
      const enable = microphone.enable && !isLiving()
      if (enable) rtcEngine.value?.enableLocalAudio()
      changeSource('microphone', { canEnable: true, enable })
    }
    if (isUnplugged) dispatch('live/deleteAudioDevice', deviceId)
    if (deviceState === MediaDeviceState.kMediaDeviceStateAudioDefaultInputDeviceChanged) {
      changeSource('microphone', { deviceId })
      onDefaultMicrophoneChange(deviceId)
    }
  } else if (deviceType === MediaDeviceType.kMediaDeviceTypeAudioPlayback) {
    if (isPlugged) dispatch('live/addSpeakerDevice', device)
    if (isUnplugged) dispatch('live/deleteSpeakerDevice', deviceId)
    if (deviceState === MediaDeviceState.kMediaDeviceStateAudioDefaultOutputDeviceChanged)
      changeSource('speaker', { deviceId })
  } else if (isPlugged) {
    dispatch('live/addVideoDevice', device)
    if (!camera.canEnable) changeSource('camera', { canEnable: true, enable: false, deviceId })
    else if (!camera.deviceId) changeSource('camera', { deviceId })
  } else if (isUnplugged) {
    dispatch('live/deleteVideoDevice', deviceId)
    if (deviceId !== camera.deviceId) return
    // As if the teacher had switched it off, so that the screen takes its place in the stream.
    eventBus.emit('LIVE_SETTING', { command: 'EnableCamera', val: { enable: false } })
    changeSource('camera', { enable: false, deviceId: null })
  }
}
