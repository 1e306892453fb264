import { API } from '@/renderer/common/api'
import type { BusMessages } from '@/renderer/common/bus-messages'
import { callService, type CallFailure } from '@/renderer/common/call-service'
import { eventBus } from '@/renderer/common/event-bus'
import { serviceNow } from '@/renderer/common/service-time'
import { sameId, type Id } from '@/shared/records/id'
import type { ProblemTiming } from '@/shared/records/problem'
import { useStore } from '@/store'
import { ref } from 'vue'
import { changeLesson } from '../lesson/change-lesson'
import { findProblem, findProblemSlide } from './current-problem'
import { addUnlockedProblems } from './unlocked-problems'

/**
 * Writes the run flags of the problem with this id, whichever slide is showing. The lesson keeps it while it is open, as
 * its slide may be deleted while the client is closed.
 */
export function setProblem(problemId: Id, isPublished: boolean, isFinished: boolean, isLimit = false): void {
  const { state, dispatch } = useStore()
  dispatch('setProblemFlags', { problemId, isPublished, isFinished, isLimit })
  if (isFinished) {
    if (state.lesson?.openProblems?.[problemId]) void changeLesson({ openProblems: { [problemId]: null } })
    return
  }
  const { presentation, slide } = findProblemSlide(problemId) ?? {}
  if (!presentation?.id || !slide) return
  const { id, problem } = slide
  const open = { presentation: presentation.id, index: presentation.slides.indexOf(slide), id, problem }
  void changeLesson({ openProblems: { [problemId]: open } })
}

/** Asks the service for a sent problem's timing; its answer starts the clocks. `msgid` is the problem's type. */
export function askProblemInfo(problemId: Id, msgid?: number | string): void {
  const { state, dispatch } = useStore()
  if (!state.lesson) return
  dispatch('setSocketMsg', {
    op: 'probleminfo',
    lessonid: state.lesson.lessonId,
    problemid: problemId,
    ...(state.lesson.digitalPen && { problemId }),
    msgid: msgid ?? findProblem(problemId)?.problemType ?? 0,
  })
}

/** Of each running problem. During an outage a clock that opens can't ask for it. */
const timings = new Map<string, ProblemTiming>()

export const timingOf = (problemId: Id) => timings.get(String(problemId))

/** Starts or corrects the problem's clocks. */
export function setTiming(timing: ProblemTiming): void {
  timings.set(String(timing.problemId), timing)
  useStore().dispatch('setCurrentProblemInfo', timing)
}

export const forgetTimings = () => timings.clear()

/** Drops the stored timing of this problem, so that a page that opens later does not start from it. */
function forgetTiming(problemId: Id): void {
  const { state, dispatch } = useStore()
  timings.delete(String(problemId))
  if (sameId(state.currentProblemInfo.problemId, problemId)) dispatch('setCurrentProblemInfo', {})
}

export function tellPens(message: BusMessages['DIGITAL_PEN_PROBLEM']): void {
  if (useStore().state.lesson?.digitalPen) eventBus.emit('DIGITAL_PEN_PROBLEM', message)
}

/**
 * Marks the problem as running, and lets the pens answer it. Whoever has sent it calls this too: the service's announcement is
 * lost if the socket is closed.
 */
export function openedProblem(problem: { prob: Id; limit: number; dt?: number }): void {
  addUnlockedProblems([problem.prob])
  setProblem(problem.prob, true, false, problem.limit > 0)
  tellPens({ command: 'unlockproblem', val: { problem: { dt: serviceNow(), ...problem } } })
}

/** Marks the problem as finished, and stops its clocks and the pens. */
export function closedProblem(problemId: Id): void {
  setProblem(problemId, true, true)
  forgetTiming(problemId)
  eventBus.emit('pro-msg.shoutilecturer', { problemid: problemId })
  tellPens({ command: 'problemfinished', val: { problemId } })
}

/** The teacher waits for the end of the answering. */
export const isCollecting = ref(false)

/**
 * Ends the answering, and returns whether the service confirmed it. Without a confirmation the problem may or may
 * not be running, so the service is asked.
 */
export async function collectAnswers(
  problemId: Id,
  onFailure?: (failure: CallFailure) => void,
): Promise<boolean> {
  isCollecting.value = true
  const reply = await callService('POST', API.problem.finish, { problemId })
  isCollecting.value = false
  if (reply.ok) closedProblem(problemId)
  else {
    console.error('problem.finish:', reply.message)
    // The end may have been announced meanwhile, and only the answer lost.
    if (!findProblem(problemId)?.isFinished) onFailure?.(reply)
    askProblemInfo(problemId)
  }
  return reply.ok
}
