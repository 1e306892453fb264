import { ref, shallowRef } from 'vue'
import { provideRefusal, refusalOf } from './refusal'

/**
 * What a page or panel shows, loaded by `read`, which rejects if its call fails. Until `data` is there, show that it is
 * loading, or `<load-failed @retry="load" />` if `hasFailed`. A failed refresh keeps the data.
 */
export function useLoad<Data>(read: () => Promise<Data>) {
  const data = shallowRef<Data>()
  const hasFailed = ref(false)
  const refusal = provideRefusal(hasFailed)
  let latest = 0

  async function load(): Promise<void> {
    const turn = ++latest
    hasFailed.value = false
    try {
      const found = await read()
      if (turn === latest) data.value = found
    } catch (error) {
      console.error('useLoad:', error)
      if (turn !== latest) return
      hasFailed.value = data.value === undefined
      refusal.value = refusalOf(error)
    }
  }

  return { data, hasFailed, load }
}
