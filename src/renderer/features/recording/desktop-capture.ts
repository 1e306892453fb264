import { bridge } from '@/renderer/common/bridge'

/** Electron's own constraints, which the DOM's types don't know. */
const desktop = (more: object = {}) =>
  ({ mandatory: { chromeMediaSource: 'desktop', ...more } }) as MediaTrackConstraints

export const openAudioDevice = (deviceId: string) =>
  navigator.mediaDevices.getUserMedia({
    audio: {
      deviceId,
      sampleRate: 44100,
      echoCancellation: false,
      noiseSuppression: false,
      autoGainControl: false,
    },
  })

export const audioOutputs = async () =>
  (await navigator.mediaDevices.enumerateDevices()).filter(({ kind }) => kind === 'audiooutput')

/** macOS can capture its own sound only through one of these virtual devices. */
const loopbackLabels = ['Soundflower (2ch)', 'BlackHole 2ch (Virtual)']

/** The computer's sound. Undefined on a Mac without a loopback device. */
export async function captureSystemAudio(sourceId: string): Promise<MediaStream | undefined> {
  if (bridge.platform === 'darwin') {
    const outputs = (await audioOutputs()).filter(({ deviceId }) => deviceId !== 'default')
    const [loopback] = loopbackLabels.flatMap(wanted => outputs.filter(({ label }) => label === wanted))
    return loopback && openAudioDevice(loopback.deviceId)
  }
  // Windows gives its sound only together with a picture.
  const video = desktop({ chromeMediaSourceId: sourceId })
  const stream = await navigator.mediaDevices.getUserMedia({ audio: desktop(), video })
  for (const track of stream.getVideoTracks()) {
    track.stop()
    stream.removeTrack(track)
  }
  return stream
}

/** A screen or a window, without sound. */
export function captureSource(
  sourceId: string,
  frameRate: { min: number; max: number },
): Promise<MediaStream> {
  return navigator.mediaDevices.getUserMedia({
    video: desktop({
      chromeMediaSourceId: sourceId,
      minFrameRate: frameRate.min,
      maxFrameRate: frameRate.max,
    }),
  })
}
