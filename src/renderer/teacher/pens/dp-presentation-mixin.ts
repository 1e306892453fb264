import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { eventBus } from '@/renderer/common/event-bus'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { findProblem } from '@/renderer/features/problems/current-problem'
import { askProblemInfo, collectAnswers, setProblem } from '@/renderer/features/problems/problem-calls'
import { clearUnlockedProblems } from '@/renderer/features/problems/unlocked-problems'
import { shownSlide } from '@/renderer/features/slides/shown-slide'
import { useFailureToast } from '@/renderer/ui/use-failure-toast'
import { sameId, type Id } from '@/shared/records/id'
import { problemIdOf, type Slide } from '@/shared/records/presentation'
import type { RunFlags, SlideProblem } from '@/shared/records/problem'
import { useStore } from '@/store'
import { computed } from 'vue'
import { useRoute } from 'vue-router'

type Problem = Readonly<SlideProblem>

/** The window's running collects, by problem id. */
const collecting = new Map<string, Promise<boolean>>()

/** Those that are repeated until the service answers. */
const repeating = new Set<string>()

function collectOnce(...[problemId, onFailure]: Parameters<typeof collectAnswers>): Promise<boolean> {
  const id = String(problemId)
  if (!collecting.has(id))
    collecting.set(
      id,
      collectAnswers(problemId, onFailure).finally(() => collecting.delete(id)),
    )
  return collecting.get(id)!
}

/**
 * The problems of the lesson's presentation as the pen pages see them. Sending a problem and opening its result
 * are the same as in any lesson: see `useProblemControl`.
 */
export function dpPresentationMixin() {
  const { state, dispatch } = useStore()
  const { untilAnswered, onLeave } = useLessonSession()
  // The repetitions never settle then.
  onLeave(() => repeating.clear())
  const route = useRoute()
  const showFailure = useFailureToast()
  const dpPresentationSlides = computed(() => state.presentation?.slides ?? [])

  /** A copy with its id and its status, which outlasts an update of the presentation. */
  function withStatus(problem: Problem | undefined, problemId: Id | undefined): SlideProblem {
    if (!problem || !problemId) return {}
    const status = state.presentationProblemsStatus[problemId]
    // The service's report of the end is written into the problem only.
    return { ...problem, problemId, ...status, isFinished: problem.isFinished || status?.isFinished }
  }

  /** Returns an empty record if there is no such problem. */
  function dpPresentationGetProblem({ problemId, slide }: { problemId?: Id; slide?: Slide }): SlideProblem {
    if (problemId) return withStatus(findProblem(problemId), problemId)
    return withStatus(slide?.problem, problemIdOf(slide))
  }

  /** The problem that the route names, else the current slide's. */
  const dpPresentationCurrentProblem = computed(() => {
    const named = route.params.problemid || route.query.problemId
    return dpPresentationGetProblem(named ? { problemId: String(named) } : { slide: shownSlide() })
  })

  function dpPresentationGetProblemIsPublished(problem: Problem): boolean {
    const { isPublished, problemId } = withStatus(problem, problem.problemId)
    return Boolean(isPublished) || state.unlockproblem.some(id => sameId(id, problemId))
  }

  const dpPresentationGetProblemIsFinished = (problem: Problem): boolean =>
    Boolean(withStatus(problem, problem.problemId).isFinished)

  function dpPresentationSetProblem({ problem }: { problem: Problem }, flags: Required<RunFlags>): void {
    const { problemId, problemType } = problem
    if (!problemId) return
    setProblem(problemId, flags.isPublished, flags.isFinished, flags.isLimit)
    dispatch('setPresentationProblemsStatus', {
      ...state.presentationProblemsStatus,
      [problemId]: { problemType, ...flags },
    })
  }

  /** Forgets which problems were sent and collected. */
  function dpPresentationClearStatus(): void {
    dispatch('setPresentationProblemsStatus', {})
    clearUnlockedProblems()
  }

  async function collectLater(problemId: Id): Promise<void> {
    const id = String(problemId)
    if (repeating.has(id)) return
    repeating.add(id)
    await untilAnswered(() => callService('POST', API.problem.finish, { problemId }))
    repeating.delete(id)
  }

  /**
   * Collects a problem, which also stops its clocks. If the service does not confirm, it stays open. With `auto` no
   * button is left to collect it, so the call is repeated.
   */
  async function dpPresentationShouti({
    problem = dpPresentationCurrentProblem.value,
    auto = false,
    subjectDigitalPenAfter = false,
  }: { problem?: Problem; auto?: boolean; subjectDigitalPenAfter?: boolean } = {}): Promise<void> {
    const { problemId } = problem
    if (!problemId) return
    if (!(await collectOnce(problemId, auto ? undefined : showFailure))) {
      if (auto) void collectLater(problemId)
      return
    }
    dpPresentationSetProblem({ problem }, { isPublished: true, isFinished: true, isLimit: false })
    eventBus.emit('SHOUTI', { val: { problem, auto, subjectDigitalPenAfter } })
  }

  /** Collects every open problem of these slides, one after the other. True if there was one. */
  async function dpPresentationAutoShouti(slides = dpPresentationSlides.value): Promise<boolean> {
    const problemsPublishedNotFinished = slides
      .map(slide => dpPresentationGetProblem({ slide }))
      .filter(one => dpPresentationGetProblemIsPublished(one) && !dpPresentationGetProblemIsFinished(one))
    if (problemsPublishedNotFinished.length === 0) return false
    for (const problem of problemsPublishedNotFinished) await dpPresentationShouti({ problem, auto: true })
    dpPresentationClearStatus()
    eventBus.emit('DIGITAL_PEN_PROBLEM', { command: 'shouti', val: { auto: false } })
    return true
  }

  /** Asks for the problem's timing, which starts its clocks. */
  function dpPresentationSetSocketMsgProblemInfo(
    problem: Problem = dpPresentationCurrentProblem.value,
  ): void {
    if (problem.problemId) askProblemInfo(problem.problemId, problem.problemType)
  }

  return {
    dpPresentationCurrentProblem,
    dpPresentationGetProblem,
    dpPresentationGetProblemIsPublished,
    dpPresentationGetProblemIsFinished,
    dpPresentationSetProblem,
    dpPresentationClearStatus,
    dpPresentationShouti,
    dpPresentationAutoShouti,
    dpPresentationSetSocketMsgProblemInfo,
  }
}
