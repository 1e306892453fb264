import { meter } from '@/renderer/common/capture/level-meter'
import { onScopeDispose, watchEffect } from 'vue'

type SpeakerContext = AudioContext & { setSinkId(deviceId: string): Promise<void> }

/** Plays a sound on the chosen speaker and reports its level, until the current scope ends. */
export function playTestSound(
  soundUrl: string,
  speakerId: () => string,
  report: (level: number) => void,
  onError: (error: unknown) => void,
): void {
  const audio = Object.assign(new Audio(), { crossOrigin: 'anonymous', loop: true, src: soundUrl })
  const context = new AudioContext() as SpeakerContext
  const source = context.createMediaElementSource(audio)
  source.connect(context.destination)
  meter(source, 200, report)
  // A speaker that is gone leaves the sound where it is.
  watchEffect(() => void context.setSinkId(speakerId() === 'default' ? '' : speakerId()).catch(() => {}))
  let isOver = false
  audio.play().catch((error: unknown) => isOver || onError(error))
  onScopeDispose(() => {
    isOver = true
    audio.pause()
    void context.close()
  })
}
