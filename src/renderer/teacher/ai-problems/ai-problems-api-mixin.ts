import { API } from '@/renderer/common/api'
import { callService, type CallFailure } from '@/renderer/common/call-service'
import { trackReporter } from '@/renderer/common/track-reporter'
import { untilAnswered, whileWanted } from '@/renderer/common/until-answered'
import { useTimers } from '@/renderer/common/use-timers'
import { i18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import { questionRefusal, type CoursewareProgress, type ServiceQuestion } from '@/shared/records/questions'
import { AITaskStatus, CoursewareParseStatus } from '@/shared/service-constants'
import { useStore } from '@/store'
import { onScopeDispose, reactive } from 'vue'
import {
  checkProblemIsLegal,
  formatProblem,
  moveOnePageOn,
  type GeneratedProblem,
  type ProblemGroup,
  type QuestionCard,
  type RejectedProblem,
} from './generated-problem'
import { cacheProblems, idOf } from './problem-cache'
import { typeOut } from './type-out'

/** Texts that cover the page. */
export interface GenerationTips {
  taskRunning(): void
  /** Shows a text of its own if there is none. */
  serviceError(text?: string): void
  resultEmpty(): void
  commonError(text: string): void
}

const pollInterval = 3000

/** Has the service make questions from the slides' text, and receives them as cards. */
export function aiProblemsApiMixin(tips: GenerationTips, parseAgain: () => void) {
  const { state } = useStore()
  const toast = useToast()
  const { after } = useTimers()

  const generation = reactive({
    /** The presentation's id on the service. */
    pptId: undefined as string | undefined,
    localPath: null as string | null,
    markdown: undefined as string | undefined,
    /** The cards, in the order of their groups. */
    problems: [] as QuestionCard[],
    allProblems: [] as GeneratedProblem[],
    groupProblems: [] as ProblemGroup[],
    sensitiveProblemMap: new Map<number, RejectedProblem>(),
    progress: {} as CoursewareProgress,
    /** The slides are read and the queue has passed. */
    progressDone: false,
    generateDone: false,
    /** The last cards are still being typed. */
    isReceiving: false,
    /** Each inserted slide has moved the later groups' pages on. */
    insertedGroups: [] as number[],
    taskStatus: AITaskStatus.NONE as AITaskStatus,
    totalGroups: 5,
  })

  /** Replaced at each start; replies and cards of an earlier one are dropped. */
  let run = {}
  let cancelPoll = () => {}
  onScopeDispose(() => (run = {}))

  /** Returns a test that holds until the page starts again. */
  function follow() {
    const current = run
    return () => current === run
  }

  function restart(): void {
    run = {}
    cancelPoll()
    const empty = { problems: [], allProblems: [], groupProblems: [], insertedGroups: [] }
    Object.assign(generation, { progressDone: false, generateDone: false, isReceiving: false, ...empty })
    generation.sensitiveProblemMap.clear()
  }

  /** Nothing is polled if `ready` resolves to false. */
  function schedulePoll(id = generation.pptId, ready?: Promise<boolean>): void {
    const current = run
    cancelPoll()
    cancelPoll = after(pollInterval, async () => {
      const isWanted = (await ready) ?? true
      if (isWanted && current === run) await getProblemsByAI(id)
    })
  }

  // ── The service

  /** What became of the presentation's last task. One that runs is followed, and one that is over is shown. */
  async function getHistoryStatus(id: string | undefined) {
    const current = run
    const reply = await callService('GET', API.get_ai_problems_status, { id })
    if (current !== run) return null
    if (!reply.ok || !reply.data) {
      toast({ message: i18n.t('live.NetworkAnomaly'), type: 'error', duration: 3000 })
      // The page would look as if it were working.
      tips.commonError(i18n.t('live.NetworkAnomaly'))
      return null
    }
    const { user_state, task_state, group_count } = reply.data
    if (group_count) generation.totalGroups = group_count
    const { NOTSTARTED, RUNNING, COMPLETED, CANCEL } = AITaskStatus
    if (task_state === RUNNING || task_state === NOTSTARTED) schedulePoll(id)
    if (task_state === COMPLETED || task_state === CANCEL) void getProblemsResult(id)
    return { user_state, task_state }
  }

  function tryGenerateProblems(markdown = generation.markdown ?? ''): void {
    // A poll that overtook the text would find the task before this one.
    schedulePoll(generation.pptId, sendContentToAI(markdown))
  }

  /** Resolves to whether there may be a task to follow. */
  async function sendContentToAI(text: string, group?: number): Promise<boolean> {
    const current = run
    const reply = await callService('POST', API.send_content_to_ai, { text, id: generation.pptId, group })
    if (current !== run) return false
    if (reply.ok) {
      generation.taskStatus = AITaskStatus.NOTSTARTED
      return true
    }
    if (reply.reason !== 'refused') {
      console.error('Sending the slides’ text failed:', reply)
      return true
    }
    const isOther = reply.code === questionRefusal.otherTaskRuns
    if (isOther && (await hasOwnTask())) return true
    if (current !== run) return false
    cancelPoll()
    if (isOther) tips.taskRunning()
    else if (reply.code === questionRefusal.tooLittleText) tips.commonError(i18n.t('AI.TxtTooLittleTip'))
    else tips.serviceError(reply.details || undefined)
    return false
  }

  /** The running task is this presentation's own, for example because the teacher asked twice. */
  async function hasOwnTask(): Promise<boolean> {
    const { data } = await callService('GET', API.get_ai_problems_status, { id: generation.pptId })
    return data?.task_state === AITaskStatus.NOTSTARTED || data?.task_state === AITaskStatus.RUNNING
  }

  async function getProblemsByAI(id: string | undefined): Promise<void> {
    if (!id) return
    const current = run
    const reply = await callService('GET', API.get_ai_problems_status, { id })
    if (current !== run) return
    // One lost reply must not end a generation that takes minutes.
    if (!reply.ok && reply.isTemporary) return schedulePoll(id)
    if (!reply.ok && reply.reason === 'signed-out') return tips.commonError(i18n.t('index.logintimeout'))
    if (!reply.data) return tips.serviceError(reply.ok ? undefined : reply.msg)

    const { task_state, group_count, result } = reply.data
    generation.taskStatus = task_state
    if (group_count) generation.totalGroups = group_count
    cancelPoll()
    if (task_state === AITaskStatus.NOTSTARTED) {
      generation.progress = { state: CoursewareParseStatus.QUEUING }
      schedulePoll(id)
    } else if (task_state === AITaskStatus.RUNNING) {
      Object.assign(generation, { progressDone: true, progress: {} })
      await receiveProblems(newOnes(result), false)
      if (current === run) schedulePoll(id)
    } else if (task_state === AITaskStatus.COMPLETED) {
      await getProblemsResult(id)
    } else if (task_state === AITaskStatus.FAILED) {
      generation.progressDone = true
      tips.commonError(i18n.t('AI.TaskTimeout'))
    } else if (task_state === AITaskStatus.NONE && !generation.progressDone) {
      // The text never arrived.
      tips.serviceError()
    }
  }

  async function getProblemsResult(id: string | undefined): Promise<void> {
    if (!id) return
    const current = run
    // The questions are there, and making them again would take minutes.
    const reply = await untilAnswered(
      () => callService('GET', API.get_ai_problems_result, { id }),
      whileWanted(() => current === run),
    )
    if (!reply.ok && reply.isNetworkError) return parseAgain()
    if (!reply.data) return tips.serviceError(reply.ok ? undefined : reply.msg)
    cancelPoll()
    Object.assign(generation, { progressDone: true, generateDone: true })
    const { result } = reply.data
    if (!result?.length) return tips.resultEmpty()
    const problems = newOnes(result)
    if (problems.length > 0) void receiveProblems(problems, true)
  }

  async function stopTask(onFailure?: (failure: CallFailure) => void): Promise<void> {
    const { pptId: id } = generation
    if (!id) return
    const reply = await callService('POST', API.cancel_ai_problems, { id })
    if (reply.ok) cancelPoll()
    else onFailure?.(reply)
  }

  // ── Cards

  const generateProblem = (card: GeneratedProblem) => typeOut(card, follow())
  const saveProblemsInLocal = () => cacheProblems(generation.localPath, generation.groupProblems)

  /** Questions are told apart by their titles alone. */
  function newOnes(result: ServiceQuestion[] = []): ServiceQuestion[] {
    const known = new Set<string | undefined>(generation.allProblems.map(({ Title }) => Title))
    return result.filter(({ Title }) => !known.has(Title))
  }

  async function receiveProblems(problems: ServiceQuestion[], isFinal: boolean): Promise<void> {
    const current = run
    generation.isReceiving = true
    for (const problem of problems) {
      await receiveProblem(problem)
      if (current !== run) return
    }
    generation.isReceiving = false
    if (isFinal) checkSensitiveProblem()
    saveProblemsInLocal()
  }

  /** Fulfilled when a new card has typed itself out. */
  async function receiveProblem(problem: ServiceQuestion): Promise<void> {
    const { Group: group } = problem
    const { allProblems, groupProblems, problems, sensitiveProblemMap } = generation
    if (problem.isReject) {
      if (group !== undefined) sensitiveProblemMap.set(group, problem as RejectedProblem)
      return
    }
    if (!checkProblemIsLegal(problem)) return
    const card = reactive(formatProblem(problem, group))
    for (const inserted of generation.insertedGroups) if (card.Group > inserted) moveOnePageOn(card)
    allProblems.push(card)
    if (group === undefined) return
    const known = groupProblems.find(one => one.group === group)
    if (known) return void known.problems.push(card)
    groupProblems.push({ group, problems: [card], currIndex: 0 })
    card.GroupIndex = 0
    problems.splice(problems.filter(({ Group = 0 }) => Group < group).length, 0, card)
    await generateProblem(card)
  }

  /** Shows the refusal for each part of the slides without a card. */
  function checkSensitiveProblem(): void {
    const { problems, sensitiveProblemMap } = generation
    for (const [group, rejected] of sensitiveProblemMap) {
      if (problems.some(({ Group }) => Group === group) || group >= problems.length) continue
      const { msg, msg_en } = rejected
      const text = msg && msg_en && state.normalSet.lang === 'en' ? msg_en : msg
      problems.splice(group, 0, { ...rejected, msg: text })
    }
  }

  function reportClickLog(button_name: string): void {
    const { id: teacher_id, name: teacher_name } = state.user ?? {}
    if (!teacher_id || !teacher_name) return
    trackReporter.reportClickLog({ text_id: generation.pptId, teacher_id, teacher_name, button_name })
  }

  return {
    generation,
    restart,
    idOf,
    getHistoryStatus,
    tryGenerateProblems,
    stopTask,
    generateProblem,
    saveProblemsInLocal,
    reportClickLog,
    follow,
  }
}

export type ProblemsApi = ReturnType<typeof aiProblemsApiMixin>
