/*
 * Keeps the current slide and build step of an uploaded deck in refs and reports changes to the
 * host through tellPresentation and tellStatus. Moves by start, next, prev and the length watcher
 * end in goTo, which sets the index and step, then announces them. The slides array has to be
 * reactive, since the watcher follows its length.
 */
import { WPSStates } from '@/shared/constants'
import { computed, ref, watch } from 'vue'
import type { CloudSlide } from './documents'
import { tellPresentation, tellStatus } from './messages'

/** The current slide, and the slide show with its build steps. */
export function useShow(slides: CloudSlide[]) {
  const isShowing = ref(false)
  const index = ref(0)
  const step = ref(0)
  const slide = computed(() => slides[Math.min(index.value, slides.length - 1)]!)
  const clickCount = computed(() => (slide.value.builds ? slide.value.lines.length : 0))
  // Set when next finds nothing further: the first such call sends `end`, the second stops the
  // show. goTo clears it.
  let isAtEnd = false

  function goTo(to: number, toStep = 0): void {
    if (!slides[to]) return
    index.value = to
    step.value = toStep
    isAtEnd = false
    // Read after index has changed, so the count is the new slide's. Three lines with builds give
    // clickCount 3 and steps 0 to 3; without builds the step is -1.
    const property = { clickCount: clickCount.value, step: clickCount.value ? toStep : -1 }
    tellPresentation({ op: 'slidechange', data: { page: to + 1, property } })
  }

  function start(): void {
    isShowing.value = true
    tellStatus(WPSStates.SCREENING)
    tellPresentation({ op: 'showpresentation', data: { slideIndex: index.value + 1 } })
    goTo(index.value)
  }

  function stop(): void {
    if (!isShowing.value) return
    isShowing.value = false
    tellStatus(WPSStates.EXITFULLSCREEN)
    tellPresentation({ op: 'showfinished' })
  }

  function next(): void {
    if (isShowing.value && step.value < clickCount.value) return goTo(index.value, step.value + 1)
    if (index.value < slides.length - 1) return goTo(index.value + 1)
    if (isAtEnd) return stop()
    isAtEnd = true
    tellPresentation({ op: 'end' })
  }

  function prev(): void {
    if (isAtEnd) isAtEnd = false
    else if (isShowing.value && step.value > 0) goTo(index.value, step.value - 1)
    else goTo(index.value - 1)
  }

  watch(
    () => slides.length,
    length => index.value >= length && goTo(length - 1),
  )

  return { isShowing, index, step, slide, goTo, start, stop, next, prev }
}
