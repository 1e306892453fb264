import type { Speaker } from '@/shared/records/meeting'
import { useStore } from '@/store'
import { computed } from 'vue'

/** The speakers. A join empties the list for a moment; the layouts keep the last one meanwhile. */
export function useShownSpeakers() {
  const { state } = useStore()
  return computed<readonly Speaker[]>((previous = []) => (state.speakers.length ? state.speakers : previous))
}
