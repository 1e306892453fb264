import { computed, shallowReactive, watch } from 'vue'

/** What is open over the page, the topmost last. */
const layers = shallowReactive<{ close: () => void }[]>([])

export const hasOpenLayer = computed(() => layers.length > 0)

/** Lets Escape close the calling component, as long as it is mounted and `isOpen`, before anything below it. */
export function useEscape(close: () => void, isOpen: () => boolean = () => true): void {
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
}

export const closeTopmost = () => layers.at(-1)?.close()
