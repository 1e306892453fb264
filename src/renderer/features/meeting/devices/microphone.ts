import { effectScope, watchEffect } from 'vue'
import { captureMicrophone } from '@/renderer/common/capture/capture'
import { useDeviceChoice } from './device-choice'
import { followCapture } from '@/renderer/common/capture/follow-capture'
import { captureOtherAudio } from '@/renderer/common/capture/system-audio'

export interface Microphone {
  /** Stays the same when another device or volume is chosen. */
  track: MediaStreamTrack
  /** The signal of `track`, for a meter. */
  node: AudioNode
  close: () => void
}

interface MicrophoneOptions {
  /** Adds the computer's sound while that is switched on. */
  mixesSystemAudio?: boolean
  /** The device was unplugged, or a newly chosen one could not be opened. */
  onLost: () => void
}

/** Opens the chosen microphone at the chosen volume, and follows both choices until it is closed. */
export function openMicrophone({ mixesSystemAudio, onLost }: MicrophoneOptions): Promise<Microphone> {
  const choice = useDeviceChoice()
  // Without an output device, the graph keeps running when the speaker is unplugged.
  const context = new AudioContext({ sinkId: { type: 'none' } } as AudioContextOptions)
  const gain = context.createGain()
  const output = gain.connect(context.createMediaStreamDestination()) as MediaStreamAudioDestinationNode
  const track = output.stream.getAudioTracks()[0]!
  const scope = effectScope(true)

  function connect(input: MediaStreamTrack, target: AudioNode): void {
    context.createMediaStreamSource(new MediaStream([input])).connect(target)
  }

  function close(): void {
    if (!scope.active) return
    scope.stop()
    track.stop()
    void context.close()
  }

  return new Promise((resolve, reject) => {
    let isOpen = false
    scope.run(() => {
      watchEffect(() => (gain.gain.value = choice.microphoneVolume / 100))
      followCapture(() => choice.microphone, captureMicrophone, {
        onTrack(input) {
          isOpen = true
          input.onended = onLost
          connect(input, gain)
          resolve({ track, node: gain, close })
        },
        onError(error) {
          if (isOpen) return onLost()
          close()
          reject(error instanceof Error ? error : new Error(String(error)))
        },
      })
      if (!mixesSystemAudio) return
      followCapture(() => choice.systemAudio, captureOtherAudio, {
        onTrack: input => connect(input, output),
        onError: error => console.error('[captureOtherAudio] exception:%s', error),
      })
    })
  })
}
