import { computed } from 'vue'
import { useRoute } from 'vue-router'

/** A parameter of the calling page's route. It keeps its last value while the page is being left. */
export function usePageParam(name: string) {
  const route = useRoute()
  const page = route.name
  return computed<string>(before => (route.name === page ? String(route.params[name]) : before!))
}
