import { useEventListener } from '@vueuse/core'
import { computed, shallowReactive, watch, type Ref } from 'vue'

/** What is open over the page, the topmost last. */
const layers = shallowReactive<{ close: () => void }[]>([])

export const hasOpenLayer = computed(() => layers.length > 0)

/**
 * Lets Escape close the calling component, as long as it is mounted and `isOpen`, before anything below it. Returns
 * whether it is on top.
 */
export function useEscape(close: () => void, isOpen: () => boolean = () => true): () => boolean {
  watch(
    isOpen,
    (open, _before, onCleanup) => {
      if (!open) return
      const layer = { close }
      layers.push(layer)
      onCleanup(() => layers.splice(layers.indexOf(layer), 1))
    },
    { immediate: true },
  )
  return () => layers.at(-1)?.close === close
}

/** The same for a list or menu that the flag opens. */
export const closeByEscape = (isOpen: Ref<boolean>) =>
  useEscape(
    () => (isOpen.value = false),
    () => isOpen.value,
  )

export const closeTopmost = () => layers.at(-1)?.close()

/** Gives the page's Escape key to what lies on top, whatever has the focus. */
export function listenForEscape(): void {
  useEventListener(
    window,
    'keydown',
    event => {
      if (event.key !== 'Escape') return
      // The control kit's lists close themselves.
      const hasOpenList = document.querySelector('.el-popper.is-pure[aria-hidden="false"]')
      if (!hasOpenList && !hasOpenLayer.value) return
      // Otherwise the browser would also close the dialog below.
      event.preventDefault()
      if (!hasOpenList && !event.repeat) closeTopmost()
    },
    { capture: true },
  )
}
