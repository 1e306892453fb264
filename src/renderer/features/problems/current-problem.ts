import { AddinStatusMap, ProblemType } from '@/shared/constants'
import { sameId, type Id } from '@/shared/records/id'
import { problemIdOf } from '@/shared/records/presentation'
import { useStore } from '@/store'
import { computed } from 'vue'

/** The problem of the current slide. */
export function useCurrentProblem() {
  const { state } = useStore()
  // No computed values: an update changes the slides in place, and only the presentation is a new object.
  const slide = () => state.presentation?.slides[state.slideIndex]
  /** While a document of our own is open, the add-in's is one that was shown before. */
  const exeSlide = () => (state.visibleLesson ? undefined : state.exePresentation?.slides[state.slideIndex])

  /** Undefined on a slide without one. While the add-in's show runs, its copy is the newer one. */
  const problem = computed(() => {
    const [own, reported] = [slide()?.problem, exeSlide()?.problem]
    if (state.addinStatus !== AddinStatusMap.SCREENING) return own ?? reported
    // Until the show's own record is read, ours is that of the document before.
    const isCurrent = sameId(state.presentation?.id, state.lesson?.presentation)
    return reported ?? (isCurrent ? own : undefined)
  })
  const problemId = computed(
    () => problem.value && (problem.value.problemId || slide()?.id || exeSlide()?.slideId),
  )

  return {
    problem,
    problemId,
    isShortAnswer: computed(() => problem.value?.problemType === ProblemType.ShortAnswer),
    isProblemPublished: computed(() => state.unlockproblem.some(id => sameId(id, problemId.value))),
  }
}

/** Any problem of the lesson's presentations. */
export function findProblem(id: Id) {
  const { state } = useStore()
  return [state.presentation, state.exePresentation, ...Object.values(state.presentationMap)]
    .flatMap(presentation => presentation?.slides ?? [])
    .find(slide => sameId(problemIdOf(slide), id))?.problem
}
