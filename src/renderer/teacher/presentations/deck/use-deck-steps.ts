/*
 * Moves through a deck by build step or by whole slide, with the position kept in the store.
 * `next` and `prev` use up the slide's steps before they change the slide; the watcher on the
 * slide then picks its starting step from the last direction. The end screen is local state, and
 * leaving the scope clears the step and slide in the store.
 */
import type { DeckSlide } from '@/shared/records/collection'
import { useStore } from '@/store'
import { computed, onScopeDispose, ref, watch } from 'vue'

/** Steps through the build steps and the slides. `onExit` is called for a step past the end screen. */
export function useDeckSteps(slides: () => DeckSlide[], onExit: () => void) {
  const { state, dispatch } = useStore()
  const slide = computed(() => slides()[state.slideIndex])
  const clickCount = computed(() => slide.value?.ClickCount ?? 0)
  /** The black screen after the last slide. */
  const isEnd = ref(false)
  let direction: 'next' | 'prev' = 'next'

  function handleSwitchSlide(index: number): void {
    // Also stops a step back from the first slide, where the index would be -1.
    if (!slides()[index]) return
    isEnd.value = false
    dispatch('setSlideIndex', index)
  }

  // In fullscreen the first call on the last slide brings the end screen and the second one exits.
  // Outside it, nothing happens there.
  function handleNextSlide(): void {
    direction = 'next'
    if (state.slideIndex < slides().length - 1) handleSwitchSlide(state.slideIndex + 1)
    else if (isEnd.value) onExit()
    else isEnd.value = state.fullscreen
  }

  function handlePrevSlide(): void {
    direction = 'prev'
    // From the end screen this only uncovers the last slide, whose step stays as it was.
    handleSwitchSlide(isEnd.value ? state.slideIndex : state.slideIndex - 1)
  }

  function next(): void {
    direction = 'next'
    if (!isEnd.value && state.step >= 0 && state.step < clickCount.value) dispatch('setStep', state.step + 1)
    else handleNextSlide()
  }

  function prev(): void {
    direction = 'prev'
    if (!isEnd.value && state.step > 0) dispatch('setStep', state.step - 1)
    else handlePrevSlide()
  }

  function enterSlide(): void {
    isEnd.value = false
    const startsUnbuilt = state.fullscreen && direction === 'next'
    // With three clicks, going forward in fullscreen starts at 0, and going back or showing it in
    // a window starts at 3. A slide without builds gets -1, which `next` takes as nothing left to
    // step through.
    dispatch('setStep', clickCount.value === 0 ? -1 : startsUnbuilt ? 0 : clickCount.value)
    storeSlide()
  }

  const storeSlide = () => dispatch('setSlide', state.presentation?.slides[state.slideIndex] ?? null)

  function restartSlide(): void {
    direction = 'next'
    enterSlide()
  }

  watch(slide, enterSlide, { immediate: true })
  // The show may have started before the service has created it.
  watch(() => state.presentation?.id, storeSlide)
  watch(
    () => state.fullscreen,
    isFull => {
      isEnd.value = false
      if (isFull) restartSlide()
    },
  )
  onScopeDispose(() => {
    dispatch('setStep', -1)
    dispatch('setSlide', null)
  })

  return { slide, isEnd, next, prev, handleNextSlide, handlePrevSlide, handleSwitchSlide, restartSlide }
}
