/*
 * Carries the session's messages into the state that the problem pages share: which problems are
 * unlocked, how much time they have, and whether a result reveals its answer. Once the lesson is
 * ready, unlocked problems are resumed and the lesson's open ones added. News of time left also
 * goes to the pens. Unlocked problems are cleared when the lesson ends, but timings are forgotten
 * with the calling scope.
 */
import { eventBus } from '@/renderer/common/event-bus'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import {
  askProblemInfo,
  closedProblem,
  forgetTimings,
  openedProblem,
  setProblem,
  setTiming,
  tellPens,
} from '@/renderer/features/problems/problem-calls'
import { startingValue } from '@/renderer/features/problems/timing'
import {
  addUnlockedProblems,
  clearUnlockedProblems,
  resumeUnlockedProblems,
} from '@/renderer/features/problems/unlocked-problems'
import { sameId, type Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { onScopeDispose } from 'vue'
import { useRoute } from 'vue-router'

/** Applies the service's reports to the problem that each one names, which need not be the current slide's. */
export function useProblemMessages(): void {
  const { state, dispatch } = useStore()
  const { onReady, onMessages, onEnded } = useLessonSession()
  const route = useRoute()

  // A message without an id counts as meant for the result on the screen. With the result of 7
  // open, one for 8 is ignored.
  const showsOtherResult = (id?: Id) =>
    id !== undefined && route.name === 'objectiveresult' && !sameId(id, String(route.params.problemid))

  // Keeps the ids whose entry is truthy: `{ 5: true, 6: false }` gives `['5']`.
  const openProblems = () =>
    Object.entries(state.lesson?.openProblems ?? {}).flatMap(([id, open]) => (open ? id : []))

  onReady(({ lessonId }) => {
    resumeUnlockedProblems(lessonId)
    addUnlockedProblems(openProblems())
  })
  onEnded(clearUnlockedProblems)
  onScopeDispose(forgetTimings)
  onMessages({
    // One may have ended while the client was closed.
    hello: () => openProblems().forEach(id => askProblemInfo(id)),
    slidenav: ({ unlockedproblem }) => addUnlockedProblems(unlockedproblem),
    unlockproblem({ problem, unlockedproblem }) {
      addUnlockedProblems(unlockedproblem)
      openedProblem(problem)
      askProblemInfo(problem.prob)
    },
    probleminfo(report) {
      const { problemid: problemId, limit, dt } = report
      const leaveTime = startingValue(report, Math.floor)
      setTiming({ leaveTime, limit, problemId, receivedAt: Date.now() })
      // The time is over only below zero, not at 0. A limit of -1 counts as none.
      setProblem(problemId, true, leaveTime < 0, limit > 0)
      tellPens({ command: 'probleminfo', val: { problemId, limit, leaveTime, dt } })
    },
    extendtime({ problem }) {
      // The third argument is false whatever time was left, since an extension may come after the
      // end.
      setProblem(problem.prob, true, false, problem.limit > 0)
      const leaveTime = startingValue(problem, Math.round)
      setTiming({ leaveTime, limit: problem.limit, problemId: problem.prob, receivedAt: Date.now() })
      eventBus.emit('pro-msg.yanshilecturer', problem)
      tellPens({ command: 'extendtime', val: problem })
    },
    problemfinished: ({ prob }) => closedProblem(prob),
    postproblemresult({ problemid, showresult }) {
      if (!showsOtherResult(problemid)) dispatch('setCurrentProblemShowResult', showresult)
    },
    closeproblemresult({ problemid }) {
      // Null hands the choice back to the class's `problem_show_answer` setting, whereas false
      // would override it.
      if (!showsOtherResult(problemid)) dispatch('setCurrentProblemShowResult', null)
    },
  })
}
