import { captureMicrophone } from '@/renderer/common/capture/capture'
import { followCapture } from '@/renderer/common/capture/follow-capture'
import { meter } from '@/renderer/common/capture/level-meter'
import { mixing } from '@/renderer/common/capture/mixing'
import { captureSystemAudio } from '@/renderer/common/capture/system-audio'
import { effectScope, onScopeDispose, reactive, ref, watch, watchEffect } from 'vue'
import { sampleRate } from '../push/flv'

interface SoundHandlers {
  onLevel: (source: 'test' | 'indication', level: number) => void
  onError: (source: 'microphone' | 'system', error: unknown) => void
}

/** Mixes the microphone and the computer's sound into one track. A device is open only while it is needed. */
export function useSoundMixer(
  /** `volume` is from 0 to 100. */
  choice: () => { microphone: string; noiseReduction: boolean; volume: number },
  { onLevel, onError }: SoundHandlers,
) {
  const wanted = reactive({
    microphone: true,
    system: false,
    isPushing: false,
    /** Milliseconds between two level reports; 0 for none. */
    test: 0,
    indication: 0,
  })

  const context = new AudioContext({ ...mixing, sampleRate })
  const output = context.createMediaStreamDestination()
  const level = context.createGain()
  const mute = context.createGain()
  level.connect(mute).connect(output)
  // With no source at all the track would deliver nothing, not even silence.
  const silence = new ConstantSourceNode(context, { offset: 0 })
  silence.connect(output)
  silence.start()
  onScopeDispose(() => void context.close())

  watchEffect(() => (level.gain.value = choice().volume / 100))
  watchEffect(() => (mute.gain.value = wanted.microphone ? 1 : 0))

  function input(target: AudioNode) {
    let node: AudioNode | undefined
    return (track: MediaStreamTrack) => {
      node?.disconnect()
      node = context.createMediaStreamSource(new MediaStream([track]))
      node.connect(target)
    }
  }

  /** Counts the reasons to open the microphone anew: it was unplugged or plugged in, or switched on after a failure. */
  const attempt = ref(0)
  let hasFailed = false
  watch(
    () => wanted.microphone,
    isOn => isOn && hasFailed && attempt.value++,
  )
  const needsMicrophone = () =>
    wanted.test > 0 || (wanted.microphone && (wanted.isPushing || wanted.indication > 0))
  const connectMicrophone = input(level)
  followCapture(
    () => needsMicrophone() && `${attempt.value} ${choice().microphone} ${choice().noiseReduction}`,
    () => captureMicrophone(choice().microphone, { noiseSuppression: choice().noiseReduction }),
    {
      onTrack(track) {
        hasFailed = false
        track.onended = () => attempt.value++
        connectMicrophone(track)
      },
      onError(error) {
        hasFailed = true
        onError('microphone', error)
      },
    },
  )
  followCapture(() => wanted.system && wanted.isPushing, captureSystemAudio, {
    onTrack: input(output),
    onError: error => onError('system', error),
  })

  for (const [source, node] of [
    ['test', level],
    ['indication', mute],
  ] as const) {
    watch(
      () => wanted[source],
      (interval, _previous, onCleanup) => {
        if (!interval) return
        const scope = effectScope(true)
        scope.run(() => meter(node, interval, value => onLevel(source, value)))
        onCleanup(() => scope.stop())
      },
    )
  }

  return {
    wanted,
    track: output.stream.getAudioTracks()[0]!,
    /** Goes back to the chosen microphone, or takes one when there was none. */
    onMicrophonePlugged(deviceId: string): void {
      if (hasFailed || deviceId === choice().microphone) attempt.value++
    },
  }
}
