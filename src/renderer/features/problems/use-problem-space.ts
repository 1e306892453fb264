import { useElementBounding, useWindowSize } from '@vueuse/core'
import { watchEffect, type Ref } from 'vue'

/**
 * Keeps the bottom right corner free for the problem's button, which usually is there: `--problem-space` is the height
 * up to the button's top edge. What else opens in that corner stays above it.
 */
export function useProblemSpace(button: Readonly<Ref<HTMLElement | null>>): void {
  const { right, top, bottom } = useElementBounding(button)
  const { width, height } = useWindowSize()
  watchEffect(onCleanup => {
    if (right.value < 0.75 * width.value || bottom.value < 0.75 * height.value) return
    const { style } = document.documentElement
    style.setProperty('--problem-space', `${height.value - top.value}px`)
    onCleanup(() => style.removeProperty('--problem-space'))
  })
}
