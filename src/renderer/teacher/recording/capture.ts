/*
 * Builds the single stream that a lesson recording consists of: the screen's video and one source
 * of audio. The screen comes first and is required, while each sound may fail by itself. If the
 * system's sound opens, the sounds are mixed through an audio context; otherwise the microphone's
 * track is used directly. The caller owns the result and must call `close`.
 */
import { mixing } from '@/renderer/common/capture/mixing'
import { audioOutputs, openAudioDevice, openSystemAudio } from '@/renderer/common/capture/system-audio'
import { captureSource } from '@/renderer/features/recording/desktop-capture'

async function captureSecondDevice(): Promise<MediaStream | undefined> {
  const outputs = await audioOutputs()
  // Entries of one physical device share a `groupId`, so groups a, a and b count as two devices.
  const hasSeveral = new Set(outputs.map(({ groupId }) => groupId)).size >= 2
  if (hasSeveral && outputs.some(({ deviceId }) => deviceId === 'default')) return openAudioDevice('default')
  return undefined
}

function mix(context: AudioContext, streams: MediaStream[]): MediaStream {
  const destination = context.createMediaStreamDestination()
  for (const stream of streams) {
    // The destination adds up its inputs, so each is turned down first: two at 0.5 give 0.7
    // instead of 1.
    const gain = new GainNode(context, { gain: 0.7 })
    context.createMediaStreamSource(stream).connect(gain).connect(destination)
  }
  return destination.stream
}

export async function hasMicrophone(): Promise<boolean> {
  const found = await navigator.mediaDevices.getUserMedia({ audio: true }).catch(() => undefined)
  // The microphone was opened only to try it, and would stay in use without this.
  for (const track of found?.getTracks() ?? []) track.stop()
  return found !== undefined
}

export interface Capture {
  stream: MediaStream
  /** Undefined if it can't be opened. */
  microphone: MediaStream | undefined
  /** Releases the screen and every device. */
  close: () => void
}

/** Captures a screen with the microphone and the computer's sound. Rejects without the screen or any sound. */
export async function captureLesson(sourceId: string): Promise<Capture> {
  const screen = await captureSource(sourceId, { min: 5, max: 15 })

  const without = (name: string) => (error: unknown) => void console.error(`[recorder] no ${name}:`, error)
  const microphone = await navigator.mediaDevices.getUserMedia({ audio: true }).catch(without('microphone'))
  const system = await openSystemAudio(sourceId).catch(without('system audio'))
  const second = system && (await captureSecondDevice().catch(() => undefined))
  // An audio context throws on a stream that has no audio track.
  const sounds = [microphone, system, second]
    .filter(stream => stream !== undefined)
    .filter(stream => stream.getAudioTracks().length > 0)

  const context = system && sounds.length > 0 ? new AudioContext(mixing) : undefined
  const audio = context ? mix(context, sounds) : microphone
  const stream = new MediaStream([...(audio?.getAudioTracks() ?? []), ...screen.getVideoTracks()])
  function close(): void {
    // The mixed track is separate from its sources, so stopping `stream` alone would leave the
    // devices open.
    for (const track of [stream, ...sounds].flatMap(each => each.getTracks())) track.stop()
    void context?.close()
  }
  if (audio) return { stream, microphone, close }
  // The caller gets no `close` from a rejection, so the screen is released here.
  close()
  throw new Error('no sound to record')
}
