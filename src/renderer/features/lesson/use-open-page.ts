import { useStore } from '@/store'
import type { PageRequest } from '@/store/root/windows'
import { useRouter } from 'vue-router'

/** Returns a function that opens a page over the lesson, or re-targets it if that page is showing already. */
export function useOpenPage() {
  const { dispatch } = useStore()
  const router = useRouter()

  return (to: PageRequest): void => {
    // Forced, because the page may have moved on from what its unchanged address names.
    if (router.resolve(to).name === router.currentRoute.value.name)
      void router.replace({ ...to, force: true })
    else dispatch('setRouterInfo', to)
  }
}
