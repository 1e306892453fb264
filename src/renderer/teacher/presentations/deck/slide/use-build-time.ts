/*
 * Turns the host's step into the step and elapsed seconds that the builds are drawn with; a new
 * slide or step clears the pending timers and starts the time again.
 */
import type { DeckSlide } from '@/shared/records/collection'
import { computed, ref, watch } from 'vue'
import { clickOf, endOf, isExit, type BuildTime } from './builds'

/** Follows the host's step, and advances the time whenever one of that step's exits is over. */
export function useBuildTime(props: { item: DeckSlide; step: number; visibleall: boolean }) {
  const totalStep = computed(() => props.item.ClickCount ?? 0)
  // A host step of -1 means that all builds are done: with a `ClickCount` of 3 it becomes 3.
  const step = computed(() => (props.step === -1 ? totalStep.value : props.step))
  const elapsed = ref(0)

  watch(
    [() => props.item, step],
    ([slide], _, onCleanup) => {
      // Infinity lies past any finite end, so without `visibleall` no timer is needed.
      elapsed.value = props.visibleall ? 0 : Infinity
      if (!props.visibleall) return
      const timers = (slide.Shapes ?? [])
        .flatMap(shape => shape.ShapeEffects ?? [])
        .filter(effect => isExit(effect) && clickOf(effect) === step.value)
        .map(endOf)
        .map(end => setTimeout(() => (elapsed.value = end), end * 1000))
      onCleanup(() => timers.forEach(clearTimeout))
    },
    { immediate: true },
  )

  return computed((): BuildTime => ({ step: step.value, elapsed: elapsed.value }))
}
