import { useTimers } from '@/renderer/common/use-timers'
import { useStore } from '@/store'
import { onScopeDispose } from 'vue'
import { useRouter, type RouteRecordNameGeneric, type Router } from 'vue-router'

/** Going back is asynchronous. A second call meanwhile would leave the lesson too. */
let isGoingBack = false

/** Leaves a page over the lesson, if it is still shown. */
export function leavePage(router: Router, name: RouteRecordNameGeneric): void {
  const { name: shown, matched } = router.currentRoute.value
  const { lesson } = useStore().state
  // Without a lesson, its page is being left for another, to which going back would put an end.
  if (!lesson || isGoingBack || shown !== name) return
  isGoingBack = true
  const stop = router.afterEach(() => {
    stop()
    isGoingBack = false
  })
  if (router.options.history.state.back) router.back()
  else void router.replace({ name: matched[0]!.name, query: { id: lesson.lessonId } })
}

/** For a page over the lesson: returns a function that leaves it, and does nothing once it has gone. */
export function useGoBack(): () => void {
  const router = useRouter()
  const { name } = router.currentRoute.value
  let isGone = false
  onScopeDispose(() => (isGone = true))
  return () => void (isGone || leavePage(router, name))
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
