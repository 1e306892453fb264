import { useTimers } from '@/renderer/common/use-timers'
import { useStore } from '@/store'
import { onScopeDispose } from 'vue'
import { useRouter } from 'vue-router'

/**
 * For a page over the lesson: returns a function that leaves it. Going back is asynchronous, so a second call, or
 * one after the page has gone, would otherwise leave the lesson too.
 */
export function useGoBack(): () => void {
  const router = useRouter()
  const { state } = useStore()
  const { name, matched } = router.currentRoute.value
  let isLeaving = false
  onScopeDispose(() => (isLeaving = true))

  return () => {
    if (isLeaving || router.currentRoute.value.name !== name) return
    isLeaving = true
    if (router.options.history.state.back) router.back()
    else void router.replace({ name: matched[0]!.name, query: { id: state.lesson?.lessonId } })
  }
}

const longestEcho = 2000

/**
 * For a page that the service's echo of `announce` takes away. Without a connection there is none, and the page would
 * stay in front of the slides.
 */
export function useEchoedClose(announce: () => void): { close: () => void; goBack: () => void } {
  const goBack = useGoBack()
  const { after } = useTimers()
  return {
    goBack,
    close() {
      announce()
      after(longestEcho, goBack)
    },
  }
}
