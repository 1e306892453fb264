import { bridge } from '@/renderer/common/bridge'
import { eventBus } from '@/renderer/common/event-bus'
import { createQueue } from '@/renderer/common/queue'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { findProblem } from '@/renderer/features/problems/current-problem'
import { askProblemInfo } from '@/renderer/features/problems/problem-calls'
import { useProblemCountdown } from '@/renderer/features/problems/use-problem-countdown'
import { fetchPresentation } from '@/renderer/features/slides/presentation-calls'
import type { Notices } from '@/shared/channels'
import { ProblemType } from '@/shared/constants'
import { sameId, type Id } from '@/shared/records/id'
import { problemIdOf } from '@/shared/records/presentation'
import { useStore } from '@/store'
import { useEventListener } from '@vueuse/core'
import { onScopeDispose, watch } from 'vue'
import { dpPresentationMixin } from './dp-presentation-mixin'
import { exerciseOf, keepIfExercise } from './free-exercise/exercise-presentation'
import { usePenDevice } from './pen-device'
import { createStrokeCutter } from './stroke-cutter'
import { saveStrokeLogs } from './stroke-logs'
import { useAutoCollect } from './use-auto-collect'
import { useAnswerCards } from './use-answer-cards'
import { usePenUsers } from './use-pen-users'
import { useWrittenAnswers } from './use-written-answers'

/** The slide is named only while its show runs, or has been cut off. */
export interface LastShown {
  presentation?: Id
  slideid?: Id
}

/**
 * The pen controller. The pens answer one problem at a time, the store's `currProblem`: a short-answer problem on paper, any
 * other on the answer card.
 */
export function digitalPenMixin(lastShown: () => LastShown): void {
  const { state, dispatch } = useStore()
  const { onMessages, onLeave } = useLessonSession()
  const { dpPresentationSetProblem } = dpPresentationMixin()
  const users = usePenUsers()
  const cards = useAnswerCards()
  const writing = useWrittenAnswers()
  const cutter = createStrokeCutter((penSerial, stroke) => {
    if (!cards.read(penSerial, stroke)) writing.record(penSerial, stroke)
  })
  /** Opening a problem takes a moment; the strokes that arrive meanwhile wait for it. */
  const inOrder = createQueue()
  const currentId = () => state.device.currProblem?.id

  useAutoCollect()
  // It reports "problemfinished" when the time is up, whichever slide is showing.
  useProblemCountdown(currentId)

  /** After a restart the presentation is not in the store. */
  async function lookUpProblem(id: Id) {
    const known = findProblem(id)
    if (known) return known
    const presentation = await fetchPresentation(state.lesson?.presentation ?? lastShown().presentation)
    keepIfExercise(presentation)
    return presentation?.slides.find(slide => sameId(problemIdOf(slide), id))?.problem
  }

  async function startProblem(problemId: Id, limit: number, dt: number): Promise<void> {
    if (!sameId(problemId, currentId())) await takeUp(problemId, limit)
    const problem = state.device.currProblem
    if (problem) cards.open(problem, dt)
  }

  async function takeUp(problemId: Id, limit: number): Promise<void> {
    await endProblem()
    const found = await lookUpProblem(problemId)
    if (!found) return console.error('The pens cannot answer an unknown problem:', problemId)
    const id = String(problemId)
    const problem = { ...found, problemId: id, id }
    if (problem.problemType === ProblemType.ShortAnswer) await writing.open(id)
    dispatch('device/setCurrProblem', problem)
    dpPresentationSetProblem({ problem }, { isPublished: true, isFinished: false, isLimit: limit > 0 })
    askProblemInfo(id, problem.problemType)
    reopenExercise(id)
  }

  /** After a crash. The next show would collect it unseen, and its answers could not be opened any more. */
  function reopenExercise(problemId: Id): void {
    if (exerciseOf(problemId)) dispatch('setFreeExercise', { problemId })
  }

  /** The same for one whose answers were being discussed. One that the teacher has ended is not in the list. */
  async function reopenCollected(problemId: Id): Promise<void> {
    const wasOnScreen =
      sameId(problemId, lastShown().slideid) && state.unlockproblem.some(id => sameId(id, problemId))
    if (state.presentation || exerciseOf(problemId) || !wasOnScreen) return
    await lookUpProblem(problemId)
    reopenExercise(problemId)
  }

  async function endProblem(): Promise<void> {
    if (!currentId()) return
    cutter.endAll()
    dispatch('device/setCurrProblem', null)
    cards.close()
    await writing.close()
  }

  /** It may have been sent and collected during an outage. The cards have what was answered meanwhile. */
  async function takeEnd(problemId: Id, dt: number): Promise<void> {
    const problem = findProblem(problemId)
    if (problem) cards.open({ ...problem, id: problemId }, dt, true)
    await finishProblem(problemId)
    await reopenCollected(problemId)
  }

  async function finishProblem(problemId: Id | undefined): Promise<void> {
    const problem = state.device.currProblem
    if (!problem || !sameId(problemId, problem.id)) return
    if (state.presentationProblemsStatus[problem.id!]) {
      dpPresentationSetProblem({ problem }, { isPublished: true, isFinished: true, isLimit: false })
    }
    await endProblem()
  }

  function takeEvents(events: Notices['digital-pen-events']): void {
    for (const { name, report } of events) {
      if (!report.penSerial) continue
      users.setConnected(report.penSerial, name !== 'penDisConnect')
      cutter.take(name, report)
    }
  }

  const subscriptions = [
    bridge.on('digital-pen-events', events => void inOrder(() => takeEvents(events))),
    eventBus.on('SHOUTI', ({ val }) => void inOrder(() => finishProblem(val.problem.problemId))),
  ]
  eventBus.handle('DIGITAL_PEN_PROBLEM', {
    unlockproblem: ({ problem }) => void inOrder(() => startProblem(problem.prob, problem.limit, problem.dt)),
    extendtime: ({ prob, limit, dt }) => void inOrder(() => startProblem(prob, limit, dt)),
    probleminfo: ({ problemId, limit, leaveTime, dt }) =>
      void inOrder(() => {
        if (leaveTime <= 0) return takeEnd(problemId, dt)
        return cards.isLatest(problemId, dt) && startProblem(problemId, limit, dt)
      }),
    problemfinished: ({ problemId }) => void inOrder(() => finishProblem(problemId)),
    shouti: () => void inOrder(endProblem),
  })

  const askFor = (problemIds: readonly Id[]) => problemIds.forEach(id => askProblemInfo(id))
  // A problem may have been running before a restart, or have been sent or collected while the socket was closed.
  onMessages({ hello: () => askFor([...state.unlockproblem, currentId() ?? []].flat()) })
  watch(
    () => state.unlockproblem,
    (ids, known = []) => askFor(ids.filter(id => !known.includes(id))),
    { immediate: true },
  )

  usePenDevice()
  useEventListener('pagehide', () => void saveStrokeLogs())
  onLeave(async () => void (await inOrder(endProblem)))
  onScopeDispose(() => {
    subscriptions.forEach(unsubscribe => unsubscribe())
    void inOrder(endProblem)
  })
}
