import { bridge } from '@/renderer/common/bridge'
import { mixing } from '@/renderer/common/capture/mixing'
import { openSystemAudio } from '@/renderer/common/capture/system-audio'
import { captureSource } from '@/renderer/features/recording/desktop-capture'

export interface WindowCapture {
  stream: MediaStream
  stopStream: () => void
}

/** A Mac without a loopback device records its default input. */
async function getAudioStream(sourceId: string): Promise<MediaStream> {
  return (await openSystemAudio(sourceId)) ?? navigator.mediaDevices.getUserMedia({ audio: true })
}

/** Many players go by the size that a file begins with, and the window can go into full screen meanwhile. */
function getWindowSources(sourceId: string): Promise<MediaStream> {
  const [width, height] = [outerWidth, outerHeight].map(length => Math.round(length * devicePixelRatio))
  return captureSource(sourceId, { min: 15, max: 20 }, { width: width!, height: height! })
}

const stopTracks = (stream: MediaStream) => stream.getTracks().forEach(track => track.stop())

/** The lesson window's own picture with the computer's sound. Rejects if either cannot be captured. */
export async function captureLessonWindow(): Promise<WindowCapture> {
  const sourceId = await bridge.invoke('GET_LESSON_WIN_SOURCE_ID')
  if (!sourceId) throw new Error('the lesson window has no capture source')
  // Both at once: the station's counter is already running.
  const opening = [getWindowSources(sourceId), getAudioStream(sourceId)] as const
  const [picture, sound] = await Promise.all(opening).catch((error: unknown) => {
    for (const stream of opening) stream.then(stopTracks, () => {})
    throw error
  })

  const context = new AudioContext(mixing)
  const destination = context.createMediaStreamDestination()
  if (sound.getAudioTracks().length > 0) context.createMediaStreamSource(sound).connect(destination)
  // Without any input the track would deliver nothing, and the encoder would wait for it.
  const silence = new ConstantSourceNode(context, { offset: 0 })
  silence.connect(destination)
  silence.start()

  const stream = new MediaStream([...destination.stream.getAudioTracks(), ...picture.getVideoTracks()])
  return {
    stream,
    stopStream() {
      ;[stream, sound].forEach(stopTracks)
      void context.close()
    },
  }
}
