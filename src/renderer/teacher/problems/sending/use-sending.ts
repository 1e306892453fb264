import { API } from '@/renderer/common/api'
import { callService, type CallFailure } from '@/renderer/common/call-service'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useGoBack } from '@/renderer/features/lesson/use-go-back'
import { useCurrentProblem } from '@/renderer/features/problems/current-problem'
import {
  askProblemInfo,
  openedProblem,
  setTiming,
  timingOf,
} from '@/renderer/features/problems/problem-calls'
import { sameId, type Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { watch } from 'vue'
import { useRouter } from 'vue-router'
import { dropWanted } from '../../common/projector'

/** Publishes or extends the problem for which the calling page was opened, and then leaves the page. */
export function useSending(isExtension: boolean) {
  const { state } = useStore()
  const goBack = useGoBack()
  const current = useCurrentProblem()
  const problemId = current.problemId.value ?? ''
  const { slideIndex } = state

  // Back from a result that the phone has opened meanwhile.
  if (useRouter().options.history.state.forward) goBack()

  // The limits and groupings on offer were chosen for this problem. After a reload there is none.
  watch(current.problemId, id => sameId(id, problemId) || goBack(), { immediate: true })

  // The service's reply may be late or lost.
  watch(current.isProblemPublished, isSent => isSent && !isExtension && goBack())
  useLessonSession().onMessages({
    extendtime: ({ problem }) => void (isExtension && sameId(problem.prob, problemId) && goBack()),
  })

  function publish(limit: number, groupid: Id, signal?: AbortSignal) {
    const groupId = groupid ? String(groupid) : undefined
    const digitalPen = state.lesson?.digitalPen ? true : undefined
    return callService(
      'POST',
      API.problem.unlock,
      { problemId, limit, slideIndex, groupId, digitalPen },
      { signal },
    )
  }

  /** Only a publication can be cancelled by `signal`. Resolves to the failure, if it did not succeed. */
  async function unlockOrDelay(
    limit: number,
    groupid: Id = 0,
    signal?: AbortSignal,
  ): Promise<CallFailure | undefined> {
    const known = timingOf(problemId)
    const reply = await (isExtension
      ? callService('POST', API.problem.delay, { problemId, limit, slideIndex })
      : publish(limit, groupid, signal))
    if (!reply.ok) {
      console.error('unlockOrDelay:', reply.message)
      return reply
    }
    openedProblem({ prob: problemId, limit })
    dropWanted()
    // The service's own announcement, if it has come, is more exact.
    if (timingOf(problemId) === known) {
      const receivedAt = Date.now()
      const left = known && known.limit > 0 ? known.leaveTime - (receivedAt - known.receivedAt) / 1000 : 0
      const leaveTime = limit === -1 ? 1 : Math.round(Math.max(left, 0) + limit)
      setTiming({ problemId, limit, leaveTime, receivedAt })
    }
    askProblemInfo(problemId)
    goBack()
    return undefined
  }

  return { isShortAnswer: current.isShortAnswer.value, unlockOrDelay, goBack }
}
