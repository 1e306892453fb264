import { VIEWPORT_SIZE } from '@/shared/director-constants'
import { useStore } from '@/store'
import { useElementSize, type MaybeComputedElementRef } from '@vueuse/core'
import { computed, watchEffect } from 'vue'

/**
 * Centres the slide in a container and keeps the store's `canvasScale` current. `margin` is the share of the
 * container that the slide may take. The box is in pixels.
 */
export function useSlideFit(container: MaybeComputedElementRef, margin = 1) {
  const { state, dispatch } = useStore()
  const { width, height } = useElementSize(container)

  const box = computed(() => {
    const ratio = state.director.viewportRatio
    const slideWidth = margin * Math.min(width.value, height.value / ratio)
    const slideHeight = slideWidth * ratio
    return {
      left: (width.value - slideWidth) / 2,
      top: (height.value - slideHeight) / 2,
      width: slideWidth,
      height: slideHeight,
    }
  })
  const scale = computed(() => box.value.width / VIEWPORT_SIZE)
  watchEffect(() => {
    if (scale.value > 0) dispatch('director/setCanvasScale', scale.value)
  })

  return { box, scale }
}
