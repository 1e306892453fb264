import { ProblemType } from '@/shared/constants'
import { sameId, type Id } from '@/shared/records/id'
import { problemIdOf } from '@/shared/records/presentation'
import { useStore } from '@/store'
import { computed } from 'vue'
import { shownSlide } from '@/renderer/features/slides/shown-slide'

/** The problem of the slide on the projector. */
export function useCurrentProblem() {
  const { state } = useStore()
  /** Undefined on a slide without one. */
  const problem = computed(() => shownSlide()?.problem)
  const problemId = computed(() => problemIdOf(shownSlide()))

  return {
    problem,
    problemId,
    isShortAnswer: computed(() => problem.value?.problemType === ProblemType.ShortAnswer),
    isProblemPublished: computed(() => state.unlockproblem.some(id => sameId(id, problemId.value))),
  }
}

/** The slide of any problem of the lesson, and its presentation. */
export function findProblemSlide(id: Id) {
  const { presentation, presentationMap } = useStore().state
  return [...(presentation ? [presentation] : []), ...Object.values(presentationMap)]
    .flatMap(presentation => presentation.slides.map(slide => ({ presentation, slide })))
    .find(({ slide }) => sameId(problemIdOf(slide), id))
}

export const findProblem = (id: Id) => findProblemSlide(id)?.slide.problem
