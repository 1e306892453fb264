import { sameId } from '@/shared/records/id'
import { problemIdOf, type Slide } from '@/shared/records/presentation'
import { useStore } from '@/store'
import { watch } from 'vue'
import { dpPresentationMixin } from './dp-presentation-mixin'

type Ids = readonly Pick<Slide, 'id' | 'slideId'>[]

function slidesDiffer(before: Ids, now: Ids): boolean {
  return (
    before.length !== now.length ||
    now.some(({ id, slideId }, index) =>
      id ? !sameId(id, before[index]!.id) : Boolean(slideId) && !sameId(slideId, before[index]!.slideId),
    )
  )
}

/** Collects the open problems of a presentation that is replaced by another. */
export function useAutoCollect(): void {
  const { state } = useStore()
  const { dpPresentationAutoShouti, dpPresentationShouti, dpPresentationClearStatus } = dpPresentationMixin()

  watch(
    () => state.presentation,
    async (presentation, previous) => {
      const [now, before] = [presentation?.slides ?? [], previous?.slides ?? []]
      if (now.length === 0) return
      if (before.length > 0 && slidesDiffer(before, now)) {
        if (!(await dpPresentationAutoShouti(before))) dpPresentationClearStatus()
        return
      }
      // Its presentation was closed first. Without a button to collect it, it would keep the pens for good.
      const problem = state.device.currProblem
      if (problem && !now.some(slide => sameId(problemIdOf(slide), problem.id))) {
        await dpPresentationShouti({ problem, auto: true })
      }
    },
    { flush: 'sync' },
  )
}
