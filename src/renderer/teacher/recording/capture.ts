import { bridge } from '@/renderer/common/bridge'

/** Electron's own constraints, which the DOM's types don't know. */
const desktop = (more: object = {}) =>
  ({ mandatory: { chromeMediaSource: 'desktop', ...more } }) as MediaTrackConstraints

const openAudioDevice = (deviceId: string) =>
  navigator.mediaDevices.getUserMedia({
    audio: {
      deviceId,
      sampleRate: 44100,
      echoCancellation: false,
      noiseSuppression: false,
      autoGainControl: false,
    },
  })

const audioOutputs = async () =>
  (await navigator.mediaDevices.enumerateDevices()).filter(({ kind }) => kind === 'audiooutput')

/** macOS can capture its own sound only through one of these virtual devices. */
const loopbackLabels = ['Soundflower (2ch)', 'BlackHole 2ch (Virtual)']

async function captureSystemAudio(sourceId: string): Promise<MediaStream | undefined> {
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

async function captureSecondDevice(): Promise<MediaStream | undefined> {
  const outputs = await audioOutputs()
  const hasSeveral = new Set(outputs.map(({ groupId }) => groupId)).size >= 2
  if (hasSeveral && outputs.some(({ deviceId }) => deviceId === 'default')) return openAudioDevice('default')
  return undefined
}

function mix(context: AudioContext, streams: MediaStream[]): MediaStream {
  const destination = context.createMediaStreamDestination()
  for (const stream of streams) {
    const gain = new GainNode(context, { gain: 0.7 })
    context.createMediaStreamSource(stream).connect(gain).connect(destination)
  }
  return destination.stream
}

export interface Capture {
  stream: MediaStream
  /** Releases the screen and every device. */
  close: () => void
}

/** Captures a screen with the microphone and the computer's sound. Rejects without the screen or any sound. */
export async function captureLesson(sourceId: string): Promise<Capture> {
  const screen = await navigator.mediaDevices.getUserMedia({
    video: desktop({ chromeMediaSourceId: sourceId, minFrameRate: 5, maxFrameRate: 15 }),
  })
  // Only Electron heeds the limit above.
  await screen
    .getVideoTracks()[0]
    ?.applyConstraints({ frameRate: { max: 15 } })
    .catch(() => {})

  const without = (name: string) => (error: unknown) => void console.error(`[recorder] no ${name}:`, error)
  const microphone = await navigator.mediaDevices.getUserMedia({ audio: true }).catch(without('microphone'))
  const system = await captureSystemAudio(sourceId).catch(without('system audio'))
  const second = system && (await captureSecondDevice().catch(() => undefined))
  const sounds = [microphone, system, second]
    .filter(stream => stream !== undefined)
    .filter(stream => stream.getAudioTracks().length > 0)

  const context = system && sounds.length > 0 ? new AudioContext() : undefined
  const audio = context ? mix(context, sounds) : microphone
  const stream = new MediaStream([...(audio?.getAudioTracks() ?? []), ...screen.getVideoTracks()])
  function close(): void {
    for (const track of [stream, ...sounds].flatMap(each => each.getTracks())) track.stop()
    void context?.close()
  }
  if (audio) return { stream, close }
  close()
  throw new Error('no sound to record')
}
