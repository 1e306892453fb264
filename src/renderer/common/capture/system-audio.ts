import { bridge } from '../bridge'
import { desktop } from './capture'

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

export async function findLoopbackDevice(): Promise<string | undefined> {
  const outputs = (await audioOutputs()).filter(({ deviceId }) => deviceId !== 'default')
  return loopbackLabels.flatMap(wanted => outputs.filter(({ label }) => label === wanted))[0]?.deviceId
}

/** The computer's sound. Undefined on a Mac without a loopback device. */
export async function openSystemAudio(sourceId?: string): Promise<MediaStream | undefined> {
  if (bridge.platform === 'darwin') {
    const deviceId = await findLoopbackDevice()
    return deviceId ? openAudioDevice(deviceId) : undefined
  }
  // Windows gives its sound only together with a picture.
  const video = desktop(sourceId ? { chromeMediaSourceId: sourceId } : {})
  const stream = await navigator.mediaDevices.getUserMedia({ audio: desktop(), video })
  for (const track of stream.getVideoTracks()) {
    track.stop()
    stream.removeTrack(track)
  }
  return stream
}

/** The same as a track. Rejects where there is none. */
export async function captureSystemAudio(): Promise<MediaStreamTrack> {
  const track = (await openSystemAudio())?.getAudioTracks()[0]
  if (!track) throw new Error('no system audio')
  return track
}
