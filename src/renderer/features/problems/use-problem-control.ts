import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { provideLessonCommands } from '@/renderer/features/presenter/lesson-commands'
import { useI18n } from '@/renderer/ui/i18n'
import { useFailureToast } from '@/renderer/ui/use-failure-toast'
import { ProblemType } from '@/shared/constants'
import { sameId, type Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { computed, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { findProblem, useCurrentProblem } from './current-problem'
import { askProblemInfo, collectAnswers } from './problem-calls'
import { usePenGuard } from './use-pen-guard'
import { useProblemCountdown } from './use-problem-countdown'

/**
 * The logic of the current slide's problem button and clock, for any view that shows the slide. It also serves the
 * slideshow menu's commands, and opens the result when the teacher's phone asks for it.
 */
export function useProblemControl() {
  const { state, dispatch } = useStore()
  const { t } = useI18n()
  const showFailure = useFailureToast()
  const route = useRoute()
  const router = useRouter()
  const dpPresentationCheckProblemsPublishedNotFinished = usePenGuard()
  const current = useCurrentProblem()
  const { problem, problemId, isProblemPublished } = current
  const clock = useProblemCountdown(problemId)

  function openSendPage(fromPresenter: boolean, query = {}): void {
    dispatch('setRouterInfo', { path: fromPresenter ? '/unlockproblem' : '/problem-select-time', query })
  }

  const isResult = (name: unknown) => name === 'objectiveresult' || name === 'subjectiveresult'
  /** The result that was left last. The service's echo of its opening may still be on its way. */
  let left: { id: string; time: number } | undefined
  watch(
    () => [route.name, String(route.params['problemid'])] as const,
    (_page, [name, id]) => isResult(name) && (left = { id, time: Date.now() }),
  )
  const hasJustLeft = (id: Id) => left !== undefined && sameId(left.id, id) && Date.now() - left.time < 2000

  function showProblemResult(blank = '', id = problemId.value, type = problem.value?.problemType): void {
    if (id === undefined || isResult(route.name)) return
    if (type === ProblemType.ShortAnswer) {
      const name = state.lesson?.digitalPen ? 'subject-digital-pen' : 'subjectiveresult'
      const page = { name, params: { problemid: id } }
      // Going back from there would otherwise lead to the other problem's answers.
      if (route.name === name) return void router.replace(page)
      return dispatch('setRouterInfo', page)
    }
    const query = { type: type ?? '', blank }
    dispatch('setRouterInfo', { name: 'objectiveresult', params: { problemid: id }, query })
  }

  function handleUnlock(fromPresenter = false): void {
    if (isProblemPublished.value) showProblemResult()
    else if (problem.value && !dpPresentationCheckProblemsPublishedNotFinished()) openSendPage(fromPresenter)
  }

  const yanshi = (fromPresenter = false) => openSendPage(fromPresenter, { extendtime: 1 })

  function shouti(): void {
    if (problemId.value) void collectAnswers(problemId.value, showFailure)
  }

  function handleProblemInfo(): void {
    if (isProblemPublished.value) askProblemInfo(problemId.value!, problem.value?.problemType)
  }

  provideLessonCommands({ handleUnlock, yanshi, shouti })
  watch([problemId, isProblemPublished], handleProblemInfo, { immediate: true })
  // When slides before this one come or go, another problem is current for a moment, which clears the clock.
  watch(clock.newTime, time => time === undefined && handleProblemInfo())
  // An update of the presentation clears the run flags, also those of a running problem.
  watch(
    () => problem.value?.isPublished,
    isPublished => isPublished || handleProblemInfo(),
  )
  useLessonSession().onMessages({
    // The timing may have changed while the socket was closed.
    hello: handleProblemInfo,
    postproblemresult({ problemid, blank }) {
      const isCurrent = sameId(problemid, problemId.value)
      const shown = isCurrent ? problem.value : findProblem(problemid)
      if (!shown || (!isCurrent && hasJustLeft(problemid))) return
      const choice = typeof blank === 'number' || typeof blank === 'string' ? String(blank) : ''
      showProblemResult(choice, problemid, shown.problemType)
    },
  })

  const publishText = computed(() => t(isProblemPublished.value ? 'index.answerstatus' : 'index.sendproblem'))
  return { ...current, ...clock, publishText, handleProblemInfo, handleUnlock, yanshi, shouti }
}
