import { askProblemInfo } from '@/renderer/features/problems/problem-calls'
import { useProblemCountdown } from '@/renderer/features/problems/use-problem-countdown'
import { watch, type Ref } from 'vue'

/** Runs the problem's clock unseen, so that the problem is marked finished while its answers are on screen. */
export function useUnseenClock(problemId: Readonly<Ref<string>>): void {
  useProblemCountdown(problemId)
  watch(problemId, id => askProblemInfo(id, 'ShortAnswer'), { immediate: true })
}
