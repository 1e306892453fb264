import { useTimers } from '@/renderer/common/use-timers'
import { AddinStatusMap } from '@/shared/constants'
import { useStore } from '@/store'
import { nextTick, ref, watch } from 'vue'

/** When the microphone test shows: once the companion is ready, but not over the QR code of the add-in's show. */
export function useRecognitionGuidance() {
  const { state } = useStore()
  const { after } = useTimers()
  const visibleVoiceRecognitionGuide = ref(false)
  /** It waits for the QR code to go. Stays set, so that the test also returns after the next one. */
  let delayedVisibleVoiceRecognitionGuide = false

  function show(): void {
    if (state.addinStatus === AddinStatusMap.QR) delayedVisibleVoiceRecognitionGuide = true
    else visibleVoiceRecognitionGuide.value = true
  }

  /** Begins the test again. */
  async function restart(): Promise<void> {
    visibleVoiceRecognitionGuide.value = false
    await nextTick()
    visibleVoiceRecognitionGuide.value = true
  }

  function onChangeLessonState(status: AddinStatusMap): void {
    if (status === AddinStatusMap.QR && visibleVoiceRecognitionGuide.value) {
      visibleVoiceRecognitionGuide.value = false
      delayedVisibleVoiceRecognitionGuide = true
    }
    const isPastCode = status === AddinStatusMap.SCREENING || status === AddinStatusMap.QUIT
    // Another code may show by then.
    if (isPastCode && delayedVisibleVoiceRecognitionGuide) after(3000, show)
  }
  watch(() => state.addinStatus, onChangeLessonState)

  return { visibleVoiceRecognitionGuide, show, restart }
}
