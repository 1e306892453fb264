import { AddinStatusMap, ProblemType } from '@/shared/constants'
import { sameId, type Id } from '@/shared/records/id'
import { problemIdOf } from '@/shared/records/presentation'
import { useStore } from '@/store'
import { computed } from 'vue'

/** The problem of the current slide. */
export function useCurrentProblem() {
  const { state } = useStore()
  const slide = computed(() => state.presentation?.slides[state.slideIndex])
  const exeSlide = computed(() => state.exePresentation?.slides[state.slideIndex])

  /** Undefined on a slide without one. While the add-in's show runs, its copy is the newer one. */
  const problem = computed(() => {
    const [own, reported] = [slide.value?.problem, exeSlide.value?.problem]
    return state.addinStatus === AddinStatusMap.SCREENING ? (reported ?? own) : (own ?? reported)
  })
  const problemId = computed(
    () => problem.value && (problem.value.problemId || slide.value?.id || exeSlide.value?.slideId),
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
