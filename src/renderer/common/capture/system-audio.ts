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

/** Before version 13, macOS can capture its own sound only through one of these virtual devices. */
const loopbackLabels = ['Soundflower (2ch)', 'BlackHole 2ch (Virtual)']

async function findLoopbackDevice(): Promise<string | undefined> {
  const outputs = (await audioOutputs()).filter(({ deviceId }) => deviceId !== 'default')
  return loopbackLabels.flatMap(wanted => outputs.filter(({ label }) => label === wanted))[0]?.deviceId
}

/** The computer's sound. Undefined on a Mac that can't capture it. */
export async function openSystemAudio(sourceId?: string): Promise<MediaStream | undefined> {
  const isMac = bridge.platform === 'darwin'
  const deviceId = isMac && (await findLoopbackDevice())
  if (deviceId) return openAudioDevice(deviceId)
  // The system gives its sound only together with a picture.
  const video = desktop(sourceId ? { chromeMediaSourceId: sourceId } : {})
  try {
    return withoutPicture(await navigator.mediaDevices.getUserMedia({ audio: desktop(), video }))
  } catch (error) {
    if (isMac) return undefined
    throw error
  }
}

function withoutPicture(stream: MediaStream): MediaStream {
  for (const track of stream.getVideoTracks()) {
    track.stop()
    stream.removeTrack(track)
  }
  return stream
}

function soundOf(stream?: MediaStream): MediaStreamTrack {
  const track = stream?.getAudioTracks()[0]
  if (!track) throw new Error('no system audio')
  return track
}

/** The same as a track. Rejects where there is none. */
export const captureSystemAudio = async (): Promise<MediaStreamTrack> => soundOf(await openSystemAudio())

/** Without what this client plays itself, where that is possible: a meeting's members would hear their own voices. */
export async function captureOtherAudio(): Promise<MediaStreamTrack> {
  if (bridge.platform !== 'win32') return captureSystemAudio()
  try {
    const audio = { restrictOwnAudio: true } as MediaTrackConstraints
    return soundOf(withoutPicture(await navigator.mediaDevices.getDisplayMedia({ video: true, audio })))
  } catch (error) {
    console.error('The computer is captured with our own sound:', error)
    return captureSystemAudio()
  }
}

/** Tries it, so that the system asks for its permission now. */
export async function canCaptureSystemAudio(): Promise<boolean> {
  const tracks = (await openSystemAudio())?.getTracks() ?? []
  for (const track of tracks) track.stop()
  return tracks.length > 0
}
