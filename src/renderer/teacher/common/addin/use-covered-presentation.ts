import { bridge } from '@/renderer/common/bridge'
import { onScopeDispose, ref, watch } from 'vue'

/** What lies beside PowerPoint leaves the screen while this window shows slides, and comes back once it makes way. */
export function useCoveredPresentation(hasSlides: () => boolean): void {
  const isMinimized = ref(false)
  onScopeDispose(bridge.on('main-minimized', minimized => (isMinimized.value = minimized)))
  watch(
    [hasSlides, isMinimized],
    ([showsSlides, minimized]) => {
      if (showsSlides || minimized) bridge.send('covers-presentation', !minimized)
    },
    { immediate: true },
  )
  onScopeDispose(() => bridge.send('covers-presentation', false))
}
