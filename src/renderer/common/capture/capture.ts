/*
 * Lists the media devices and opens a microphone, a camera or the screen as a single track. The
 * device functions first look up the wanted id, falling back to another device of that kind, and
 * then turn it into constraints for `getUserMedia`. Cameras also pass through `openCamera`, which
 * decides when the device may be opened. The caller owns the track it gets and has to stop it.
 */
import { openCamera } from './frame-reader'

export interface DeviceEntry {
  deviceId: string
  deviceName: string
}

/**
 * `ideal` is a wish but `max` is binding: the rate may differ from 10, yet not exceed 15.
 */
const frameRate = { ideal: 10, max: 15 }

export const cameraPresets = {
  qvga: { width: { ideal: 320 }, height: { ideal: 240 }, frameRate },
  vga: { width: { ideal: 640 }, height: { ideal: 480 }, frameRate },
  hd: { width: { ideal: 1280 }, height: { ideal: 720 }, frameRate },
}
export type Resolution = keyof typeof cameraPresets

export async function listDevices(kind: MediaDeviceKind): Promise<DeviceEntry[]> {
  const devices = await navigator.mediaDevices.enumerateDevices()
  return devices
    .filter(device => device.kind === kind)
    .map(({ deviceId, label }) => ({ deviceId, deviceName: label }))
}

/** The device with this id or, if it is gone, the first of its kind. */
export async function findDevice(kind: MediaDeviceKind, deviceId: string): Promise<DeviceEntry | undefined> {
  const devices = await listDevices(kind)
  return devices.find(device => device.deviceId === deviceId) ?? devices[0]
}

/**
 * Without a device or with an empty id there is no constraint, and the browser chooses. `exact`
 * makes the request fail rather than open a different device.
 */
const exactly = (device?: DeviceEntry) => (device?.deviceId ? { deviceId: { exact: device.deviceId } } : {})

async function openTrack(constraints: MediaStreamConstraints): Promise<MediaStreamTrack> {
  // Callers ask for either audio or video, so the stream has just one track.
  return (await navigator.mediaDevices.getUserMedia(constraints)).getTracks()[0]!
}

export async function captureMicrophone(
  deviceId: string,
  processing: Pick<MediaTrackConstraints, 'noiseSuppression'> = {},
): Promise<MediaStreamTrack> {
  return openTrack({ audio: { ...exactly(await findDevice('audioinput', deviceId)), ...processing } })
}

/** For a microphone that nobody listens to: without voice processing and in large blocks it costs little. */
export async function captureRawMicrophone(deviceId: string): Promise<MediaStreamTrack> {
  // `latency` is in seconds, so this asks for blocks of about 150 ms.
  const raw = { echoCancellation: false, noiseSuppression: false, autoGainControl: false, latency: 0.15 }
  return openTrack({ audio: { ...exactly(await findDevice('audioinput', deviceId)), ...raw } })
}

export async function captureCamera(
  deviceId: string,
  resolution: Resolution | MediaTrackConstraints,
): Promise<MediaStreamTrack> {
  const camera = await findDevice('videoinput', deviceId)
  if (!camera) throw new Error('no webcam devices')
  const format = typeof resolution === 'string' ? cameraPresets[resolution] : resolution
  // Passes a function, not an open track, because `openCamera` may have to wait until an earlier
  // reader has let go of the camera.
  return openCamera(() => openTrack({ video: { ...exactly(camera), ...format } }))
}

/** Electron's own constraints, which the DOM's types don't know. */
export const desktop = (more: object = {}) =>
  ({ mandatory: { chromeMediaSource: 'desktop', ...more } }) as MediaTrackConstraints

export function captureScreen(sourceId: string): Promise<MediaStreamTrack> {
  // On a 2560 by 1440 screen the minimum width of 2560 contradicts the maximum of 1920 applied
  // before it and is dropped. On a 1366 by 768 screen both limits hold, which keeps the picture at
  // full size.
  const { width, height } = screen
  const video = {
    ...desktop({ chromeMediaSourceId: sourceId }),
    optional: [
      { minFrameRate: 10 },
      { maxFrameRate: 15 },
      // Optional constraints apply in order, so the upper limits come first.
      { maxWidth: 1920 },
      { maxHeight: 1080 },
      { minWidth: width },
      { minHeight: height },
    ],
  } as MediaTrackConstraints
  return openTrack({ audio: false, video })
}
