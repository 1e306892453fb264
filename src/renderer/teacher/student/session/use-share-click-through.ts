import { useTimers } from '@/renderer/common/use-timers'
import { useClickThrough } from '@/renderer/features/lesson/click-through'
import { useStore } from '@/store'
import { whenever } from '@vueuse/core'
import { shallowRef, type Ref } from 'vue'

/** While the user shares the screen, clicks on the empty `area` reach the desktop below the window. */
export function useShareClickThrough(area: Readonly<Ref<HTMLElement | null>>): void {
  const { state } = useStore()
  const { after } = useTimers()
  const watched = shallowRef<HTMLElement | null>(null)
  useClickThrough(watched)

  whenever(
    () => state.localSharing,
    (_sharing, _before, onCleanup) => {
      const cancel = after(1000, () => (watched.value = area.value))
      onCleanup(() => {
        cancel()
        watched.value = null
      })
    },
  )
}
