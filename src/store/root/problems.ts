import { sameId, type Id } from '@/shared/records/id'
import { problemIdOf } from '@/shared/records/presentation'
import type {
  ProblemTiming,
  QuizStatus,
  RunFlags,
  SlideProblem,
  SubjectiveAnswerType,
} from '@/shared/records/problem'
import { setters } from '../setters'
import type { PresentationsState } from './presentations'

export interface ProblemsState {
  /** Ids of the problems sent in this lesson. */
  unlockproblem: Id[]
  /** Timer of the running problem; empty if there is none. */
  currentProblemInfo: Partial<ProblemTiming>
  /** Whether the result on the class screen reveals the right answer; null when no result is shown. */
  currentProblemShowResult: boolean | null
  /** Answers shared with the class: problem id, underscore, answer id. Nothing clears them. */
  sendsProblemList: string[]
  /** State of answering on paper, by problem id. */
  presentationProblemsStatus: Record<string, RunFlags & Pick<SlideProblem, 'problemType'>>
  quizStatusMap: Record<string, QuizStatus>
  subjectiveAnswerType: SubjectiveAnswerType
  /** Students' names are hidden on the class screen. */
  anonymous: boolean | null
  /** Problems whose analysis was shared in this lesson. */
  analysisShareList: Id[]
}

export const problemsState = (): ProblemsState => ({
  unlockproblem: [],
  currentProblemInfo: {},
  currentProblemShowResult: null,
  sendsProblemList: [],
  presentationProblemsStatus: {},
  quizStatusMap: {},
  subjectiveAnswerType: { groupid: 0, groupname: '', count: 0 },
  anonymous: null,
  analysisShareList: [],
})

export const problemsMutations = {
  ...setters<ProblemsState>()({
    setUnlockproblem: 'unlockproblem',
    setCurrentProblemInfo: 'currentProblemInfo',
    setCurrentProblemShowResult: 'currentProblemShowResult',
    setPresentationProblemsStatus: 'presentationProblemsStatus',
    setSubjectiveAnswerType: 'subjectiveAnswerType',
    setAnonymous: 'anonymous',
  }),
  /** Writes the flags into every copy of the problem. */
  setProblemFlags(state: PresentationsState, { problemId, ...flags }: RunFlags & { problemId: Id }) {
    const presentations = [state.presentation, state.exePresentation, ...Object.values(state.presentationMap)]
    for (const slide of [state.slide, ...presentations.flatMap(one => one?.slides ?? [])]) {
      if (slide?.problem && sameId(problemIdOf(slide), problemId)) Object.assign(slide.problem, flags)
    }
  },
  setSendsProblemList(state: ProblemsState, answer: string) {
    state.sendsProblemList.push(answer)
  },
  setQuizStatus(state: ProblemsState, quiz: QuizStatus) {
    state.quizStatusMap[quiz.quizid] = quiz
  },
  setAnalysisShareList(state: ProblemsState, problem?: Id | null) {
    if (problem) state.analysisShareList.push(problem)
  },
}
