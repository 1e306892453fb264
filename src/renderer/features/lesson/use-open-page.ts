import { useStore } from '@/store'
import { useRouter } from 'vue-router'

/** Returns a function that opens a page over the lesson, or re-targets it if that page is showing already. */
export function useOpenPage() {
  const { dispatch } = useStore()
  const router = useRouter()

  return (to: { path: string; query?: Record<string, string | number> }): void => {
    if (router.resolve(to).name === router.currentRoute.value.name) void router.replace(to)
    else dispatch('setRouterInfo', to)
  }
}
