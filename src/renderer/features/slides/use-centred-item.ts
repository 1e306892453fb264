import { watchDebounced } from '@vueuse/core'
import { onMounted, type Ref } from 'vue'

/** Keeps a list's child of that index in the middle of the list. */
export function useCentredItem(list: Readonly<Ref<HTMLElement | null>>, index: () => number): void {
  function centre(behavior: ScrollBehavior): void {
    const item = list.value?.children[index()]
    if (!list.value || !(item instanceof HTMLElement)) return
    // Not scrollIntoView, which would also scroll the page around the list.
    const top = item.offsetTop - (list.value.clientHeight - item.offsetHeight) / 2
    list.value.scrollTo({ top, behavior })
  }

  onMounted(() => centre('instant'))
  watchDebounced(index, () => centre('smooth'), { debounce: 100, maxWait: 200 })
}
