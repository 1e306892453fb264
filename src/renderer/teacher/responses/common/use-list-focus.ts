import { ref } from 'vue'

/** The presenter's focus in a list. With `hasButton` it can move from the first item up to the word-cloud button. */
export function useListFocus(length: () => number, { hasButton = false } = {}) {
  const activeIndex = ref(0)
  const isFocusWordcloud = ref(false)

  function prev(): void {
    if (activeIndex.value > 0) activeIndex.value--
    else isFocusWordcloud.value = hasButton
  }

  function next(): void {
    if (isFocusWordcloud.value) isFocusWordcloud.value = false
    else if (activeIndex.value < length() - 1) activeIndex.value++
  }

  function focus(index: number): void {
    activeIndex.value = index
    isFocusWordcloud.value = false
  }

  return { activeIndex, isFocusWordcloud, prev, next, focus }
}
