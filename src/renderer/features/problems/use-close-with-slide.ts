import { sameId, type Id } from '@/shared/records/id'
import { problemIdOf } from '@/shared/records/presentation'
import { useStore } from '@/store'
import { watch } from 'vue'
import { useRouter } from 'vue-router'

/** For the answers to a problem: leaves the page with the problem's slide. */
export function useCloseWithSlide(problemId: Id, goBack: () => void): { isOutdated: boolean } {
  const { state } = useStore()
  const isOnItsSlide = () => sameId(problemIdOf(state.slide), problemId)
  watch(
    () => state.slide,
    () => isOnItsSlide() || goBack(),
  )
  // The slide may have turned while another page was open over this one.
  const isOutdated = Boolean(useRouter().options.history.state.forward) && !isOnItsSlide()
  if (isOutdated) goBack()
  return { isOutdated }
}
