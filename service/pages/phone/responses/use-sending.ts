import { ref } from 'vue'
import { Refused } from '../service'
import { texts } from '../texts'

/** Runs one send at a time and keeps the reason of the last failure. */
export function useSending() {
  const busy = ref(false)
  const failure = ref('')

  async function attempt(send: () => Promise<unknown>): Promise<void> {
    if (busy.value) return
    busy.value = true
    failure.value = ''
    try {
      await send()
    } catch (error) {
      failure.value = (error instanceof Refused && error.message) || texts.value.failed
    }
    busy.value = false
  }

  return { busy, failure, attempt }
}
