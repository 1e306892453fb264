/*
 * Drives the page that turns a presentation's slides into questions. Once the user is known and
 * the agreement accepted, `open` starts listening, and `startParseFile` asks for permission and
 * for the state of earlier work. Where that calls for a new task, the link has the slides read;
 * they come back through `readSlides` as markdown, which starts the generation. Progress and cards
 * live in the shared `generation` object and messages in `tip`; inserting hands the chosen cards
 * to the link.
 */
import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { hasAcceptedAgreement } from '@/renderer/features/ai-agreement/agreement'
import { i18n } from '@/renderer/ui/i18n'
import { useFailureToast } from '@/renderer/ui/use-failure-toast'
import { questionRefusal, type CoursewareProgress, type CoursewareSlides } from '@/shared/records/questions'
import { AITaskStatus, AITipType, CoursewareParseStatus } from '@/shared/service-constants'
import { useStore } from '@/store'
import { useTitle, whenever } from '@vueuse/core'
import { computed, onMounted, onScopeDispose, reactive, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { bridge } from '@/renderer/common/bridge'
import { aiProblemsApiMixin, type GenerationTips } from './ai-problems-api-mixin'
import { aiProblemsMixin } from './ai-problems-mixin'
import { insertedQuestion, isProblem, type GeneratedProblem } from './generated-problem'
import { SlideMarkdownParser } from './slide-markdown-parser'

/** How the page reaches the presentation. */
export interface PresentationLink {
  /** The route of the page that binds a phone number. */
  phoneRoute: string
  /** Has the slides read. They come to `readSlides`. */
  parse(path: string): void
  parseAgain(path: string): void
  /** Takes JSON text of `InsertedQuestion[]`. */
  insert(questions: string): void
  /**
   * Returns the functions that end the listening. `open` keeps them with its own, to run when the
   * page is left or its tasks are to stop.
   */
  listen(page: {
    readSlides(deck: CoursewareSlides | undefined): void
    setProgress(progress: CoursewareProgress): void
  }): (() => void)[]
}

const minTextLength = 300
/** A second click must not insert a question twice. */
const insertionPause = 3000

/** The window's presentation. It outlives the page, which the agreement replaces for a while. */
export const AI: { localPath?: string } = {}

export function useQuestionPage(link: PresentationLink) {
  const { state } = useStore()
  const route = useRoute()
  const router = useRouter()
  const { t } = i18n
  const showFailure = useFailureToast()

  const tip = reactive({ showTip: false, tipType: AITipType.NONE as AITipType, tipText: '' })
  const showTip = (tipType: AITipType, tipText: string) =>
    Object.assign(tip, { showTip: true, tipType, tipText })
  const tips: GenerationTips = {
    taskRunning: () => showTip(AITipType.TASK_RUNNING, t('AI.OtherTaskRuning')),
    serviceError: (text = t('AI.ServeErrorTip')) => showTip(AITipType.SERVE_ERROR, text),
    resultEmpty: () => showTip(AITipType.RESULT_EMPTY, t('AI.GeneratedFailTip')),
    commonError: text => showTip(AITipType.COMMON_ERROR, text),
  }

  // `generation` is taken from the result of this very call, so the callback may read it only
  // later; run during the call, it would throw.
  const api = aiProblemsApiMixin(tips, () => link.parseAgain(generation.localPath ?? ''))
  const { generation, stopTask, reportClickLog } = api
  const cards = aiProblemsMixin(api)

  // ── Opening

  useTitle(() => t('AI.OneKeyProblems'))

  // `immediate` opens at once if the user is already known, and `once` keeps a later change of the
  // id from registering the listeners a second time.
  onMounted(() => whenever(() => state.user?.id, open, { immediate: true, once: true }))

  function open(): void {
    const path = String(route.query['path'] ?? '')
    // Another one may have been chosen while the agreement was open.
    if (path) AI.localPath ??= path
    // Leaving here means that nothing listens yet and no 'ai-problems-ready' is sent. The path is
    // already kept in `AI`, so it is still there when the page is opened again.
    if (!hasAcceptedAgreement(state.user)) return void router.push({ name: 'ai-protocol' })
    const stop = [
      bridge.on('ai-problems-file', ({ path }) => path && void startParseFile(decodeURIComponent(path))),
      bridge.on('ai-problems-stop-tasks', () => {
        // Slides that PowerPoint is still reading would start another task.
        onLeave()
        void stopTask().then(() => bridge.send('ai-problems-stopped'))
      }),
      ...link.listen({ readSlides, setProgress: progress => (generation.progress = progress) }),
    ]
    onLeave = () => stop.forEach(step => step())
    if (path) void startParseFile(AI.localPath!)
    // Comes after the listeners are in place, so that a file sent in reply is not missed.
    bridge.send('ai-problems-ready')
    reportClickLog('一键出题')
  }

  // Does nothing until `open` replaces it, so a page left before the user was known has nothing to
  // take back.
  let onLeave = () => {}
  onScopeDispose(() => onLeave())

  /** The phone number has been bound. */
  watch(
    () => route.query['refresh'],
    refresh => refresh && AI.localPath && void startParseFile(AI.localPath),
  )

  async function startParseFile(path: string): Promise<void> {
    api.restart()
    tip.showTip = false
    generation.progress = {}
    AI.localPath = path
    // Asked after each wait below, so that a run overtaken by a newer one goes no further.
    const isCurrent = api.follow()
    if (!(await isAllowed()) || !isCurrent()) return

    const id = api.idOf(path)
    Object.assign(generation, { pptId: id, localPath: path })
    const status = await api.getHistoryStatus(id)
    if (!status || !isCurrent()) return
    const { user_state: ofUser, task_state: ofTask } = status
    const { NONE, NOTSTARTED, RUNNING, FAILED } = AITaskStatus
    // A task that the user has waiting or running belongs to other slides unless this file has the
    // same status: RUNNING against NONE is another task, RUNNING against RUNNING is this file's
    // own.
    const isOtherTask = (ofUser === NOTSTARTED || ofUser === RUNNING) && ofTask !== ofUser
    if (isOtherTask) {
      tips.taskRunning()
      generation.progressDone = true
    } else if (ofTask === NOTSTARTED) {
      generation.progress = { state: CoursewareParseStatus.QUEUING }
    } else if (ofTask === NONE || ofTask === FAILED) {
      // The slides are read only if the file has no task or a failed one. COMPLETED matches no
      // branch, so nothing is started for it.
      link.parse(path)
    } else if (ofTask === RUNNING) {
      generation.progressDone = true
    }
  }

  async function isAllowed(): Promise<boolean> {
    const reply = await callService('GET', API.get_ai_auth)
    if (reply.ok && reply.data) return true
    if (!reply.ok && reply.isNetworkError) {
      tips.commonError(t('AI.ServiceOrNetworkError'))
      return false
    }
    // A reply that is ok but has no data also gets here. It carries no code or message, so the
    // general network text is shown.
    const { code, msg, details, reason } = reply.ok ? {} : reply
    const otherwise = reason === 'signed-out' ? 'index.logintimeout' : 'live.NetworkAnomaly'
    tips.commonError(details?.msg || msg || t(otherwise))
    if (code === questionRefusal.unboundPhone) void router.push({ name: link.phoneRoute })
    return false
  }

  // ── The slides' text

  function readSlides(deck: CoursewareSlides | undefined): void {
    if (!deck) return
    const { Slides, Width, Height, Title } = deck
    const parser = new SlideMarkdownParser({ slides: Slides, width: Width, height: Height, title: Title })
    parser.generateMarkdown()
    const markdown = (generation.markdown = parser.getMarkdown())
    // 299 characters are refused and 300 pass. Empty text is not refused here but goes on to
    // `tryGenerateProblems`.
    if (markdown && markdown.length < minTextLength) return tips.commonError(t('AI.TxtTooLittleTip'))
    api.tryGenerateProblems(markdown)
    generation.progress = { state: CoursewareParseStatus.ANALYSIS }
  }

  // Clears the page as `startParseFile` does, but goes straight to the link without asking again
  // for permission or status.
  function handleReGenerate(): void {
    api.restart()
    tip.showTip = false
    generation.progress = {}
    link.parseAgain(generation.localPath ?? '')
    reportClickLog('重新生成')
  }

  function handleStopTask(): void {
    // Set before the service answers, so the stop takes effect at once. A failure takes it back
    // unless the task has completed.
    generation.generateDone = true
    void stopTask(failure => {
      // The last questions may have come meanwhile.
      generation.generateDone = generation.taskStatus === AITaskStatus.COMPLETED
      showFailure(failure)
    })
  }

  /** In percent. While the last group arrives it creeps on, but never looks finished. */
  const generateProgress = computed(() => {
    const { groupProblems, totalGroups } = generation
    const received = groupProblems.length
    if (received === 0) return 2
    if (received < totalGroups) return (received / totalGroups) * 100
    const before = ((totalGroups - 1) / totalGroups) * 100
    // With 4 groups, 2 received give 50. Once the fourth is there with 2 problems, `before` is 75
    // and `rest` is 2/3, which gives 75 + 21 * 2/3 = 89. Each further problem adds less than the
    // one before.
    const rest = 1 - 1 / (groupProblems.at(-1)!.problems.length + 1)
    return Math.min(96, before + (96 - before) * rest)
  })

  // ── Insertion

  const locked = new Set<GeneratedProblem | 'all'>()
  // Returns whether the press counts, and locks it if so. 'all' holds back every press during the
  // pause, a single card only its own, so another card can follow at once.
  function lockInsertion(pressed: GeneratedProblem | 'all'): boolean {
    if (locked.has(pressed) || locked.has('all')) return false
    locked.add(pressed)
    setTimeout(() => locked.delete(pressed), insertionPause)
    return true
  }

  // The cards go to the link in one message, in the order given; after that each is marked and
  // reported on its own.
  function insert(problems: GeneratedProblem[]): void {
    link.insert(JSON.stringify(problems.map(insertedQuestion)))
    for (const card of problems) {
      card.hasInsert = true
      void cards.submitProblemUsage(card)
      cards.updateProblemStatus(card, { key: 'hasInsert', value: true })
    }
  }

  function handleInsert(card: GeneratedProblem): void {
    if (!lockInsertion(card)) return
    insert([card])
    cards.updateProblemPosition(card)
    reportClickLog('插入后一页')
  }

  function handleInsertAll(): void {
    if (!lockInsertion('all')) return
    // If the filter leaves nothing, the link gets no message, though the lock is taken and the
    // click logged all the same.
    const problems = generation.problems.filter(isProblem)
    if (problems.length > 0) insert(problems)
    reportClickLog('一键插入')
  }

  return {
    ...{ generation, tip, cards, generateProgress },
    ...{ handleReGenerate, handleStopTask, handleInsert, handleInsertAll, stopTask },
  }
}

export type QuestionPage = ReturnType<typeof useQuestionPage>
