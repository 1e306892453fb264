import { useDebounceFn } from '@vueuse/core'
import type { Ref } from 'vue'

/** So many pixels before its end, a list gets its next page. */
const ahead = 260

/** Loads the next page of a scrolling list. Call the result when the list scrolls. */
export function useLoadAhead(list: Readonly<Ref<HTMLElement | null>>, more: () => unknown): () => void {
  const check = useDebounceFn(() => {
    const { scrollTop = 0, clientHeight = 0, scrollHeight = 0 } = list.value ?? {}
    if (scrollTop + clientHeight + ahead > scrollHeight) more()
  }, 100)
  return () => void check()
}
