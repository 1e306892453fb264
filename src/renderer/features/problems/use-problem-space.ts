import { useElementBounding, useWindowSize } from '@vueuse/core'
import { ref, watchEffect, type Ref } from 'vue'

/**
 * The height up to the top edge of the problem's button, if it is in the bottom right corner, where it usually is. What
 * else opens there stays above it.
 */
export const problemSpace = ref(0)

export function useProblemSpace(button: Readonly<Ref<HTMLElement | null>>): void {
  const { right, top, bottom } = useElementBounding(button)
  const { width, height } = useWindowSize()
  watchEffect(onCleanup => {
    if (right.value < 0.75 * width.value || bottom.value < 0.75 * height.value) return
    problemSpace.value = height.value - top.value
    onCleanup(() => (problemSpace.value = 0))
  })
}
