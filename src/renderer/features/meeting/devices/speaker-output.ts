import { toValue, watchEffect, type MaybeRefOrGetter } from 'vue'
import { useDeviceChoice } from './device-choice'

/** Plays an element on the chosen speaker at the chosen volume, until its scope ends or the result is called. */
export function useSpeakerOutput(target: MaybeRefOrGetter<HTMLMediaElement | null | undefined>): () => void {
  const choice = useDeviceChoice()
  return watchEffect(() => {
    const element = toValue(target)
    if (!element) return
    element.volume = choice.speakerVolume / 100
    element
      .setSinkId(choice.speaker)
      .catch(() => element.setSinkId(''))
      .catch((error: unknown) => console.warn('[setSinkId] exception:%s', error))
  })
}
