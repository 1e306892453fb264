import { onScopeDispose } from 'vue'
import { useRouter } from 'vue-router'

/**
 * For a page over the lesson: returns a function that leaves it. Going back is asynchronous, so a second call, or
 * one after the page has gone, would otherwise leave the lesson too.
 */
export function useGoBack(): () => void {
  const router = useRouter()
  const { name } = router.currentRoute.value
  let isLeaving = false
  onScopeDispose(() => (isLeaving = true))

  return () => {
    if (isLeaving || router.currentRoute.value.name !== name) return
    isLeaving = true
    if (router.options.history.state.back) router.back()
    else void router.replace({ name: 'teacher' })
  }
}
