/*
 * Takes a lesson summary from request to result: it asks for one over the bridge, queries the
 * task's state at intervals and puts the outcome into refs for the page. A click and the LESSON
 * event both lead to the same request. Two pieces of state steer the flow: summaryState tells a
 * first summary from a renewed one, and taskQueryTimer tells whether a query loop is running and
 * which one is current. It has to be called during setup, because it ties itself to the current
 * scope.
 */
import { eventBus } from '@/renderer/common/event-bus'
import { untilAnswered, whileWanted } from '@/renderer/common/until-answered'
import { useTimers } from '@/renderer/common/use-timers'
import type { useLectureAssistantApi } from '@/renderer/features/companion/use-lecture-assistant-api'
import { bridge } from '@/renderer/common/bridge'
import { useOpenPage } from '@/renderer/features/lesson/use-open-page'
import { AllSummaryState, SummaryTaskState } from '@/shared/ai-constants'
import type { SpeechTask } from '@/shared/records/ai'
import { getCurrentScope, onScopeDispose, ref, watch, type Ref } from 'vue'

/** So long must the companion have listened before a summary can be made. */
const SUMMARY_SHORTEST_DURATION = 600_000
const pollInterval = 5000

/** The summary's life on the lesson page: asking for one, following its making, and telling the teacher. */
export function useLessonSummary(options: {
  api: Pick<
    ReturnType<typeof useLectureAssistantApi>,
    'getLessonSummary' | 'queryTaskState' | 'stopSpeechTask'
  >
  /** Replaced by a new one when a summary is started. */
  task: Readonly<Ref<SpeechTask | undefined>>
}) {
  const { api, task } = options
  const openPage = useOpenPage()
  const { after } = useTimers()
  // Taken now, since getCurrentScope no longer finds this scope when checkLessonSummary runs
  // later.
  const layer = getCurrentScope()

  const summaryState = ref<AllSummaryState>(AllSummaryState.NOT_START)
  const canGenerateSummary = ref(false)
  const visibleSummaryTip = ref(false)
  const visibleSummaryFailed = ref(false)
  const taskError = ref('')

  let cancelWait = () => {}
  // Each new task starts the wait over. Without the cancel, a task that replaces another after
  // nine minutes would count as ready after one minute instead of ten.
  watch(task, () => {
    cancelWait()
    canGenerateSummary.value = false
    cancelWait = after(SUMMARY_SHORTEST_DURATION, () => (canGenerateSummary.value = true))
  })

  async function checkLessonSummary(): Promise<void> {
    const { data: summary } = await untilAnswered(
      api.getLessonSummary,
      whileWanted(() => layer?.active),
    )
    // Without a mind map the state stays as it is, so an empty summary is not offered for opening.
    if (summary?.mindMapList?.length) summaryState.value = AllSummaryState.COMPLETED
  }

  let taskQueryTimer: number | undefined
  function stopPolling(): void {
    window.clearInterval(taskQueryTimer)
    // Undefined also means that no query loop runs; the LESSON handler relies on this.
    taskQueryTimer = undefined
  }
  onScopeDispose(stopPolling)

  function checkSummaryState(taskId: string): void {
    stopPolling()
    const timer = window.setInterval(async () => {
      const reply = await api.queryTaskState(taskId)
      // The interval doesn't wait for replies, so one can arrive after its loop was stopped or
      // replaced. Then the timer differs and the reply is dropped, which also keeps two
      // overlapping COMPLETED replies from being handled twice.
      if (!reply || timer !== taskQueryTimer) return
      if (reply.taskState === SummaryTaskState.COMPLETED) onCompleted(taskId)
      if (reply.taskState === SummaryTaskState.ERROR) onFailed(reply.errorMessage)
      // The call that ended it got lost. While the task listens, no summary is made.
      if (reply.taskState === SummaryTaskState.NOT_START) void api.stopSpeechTask(taskId)
    }, pollInterval)
    taskQueryTimer = timer
  }

  function onCompleted(taskId: string): void {
    stopPolling()
    // Still COMPLETED here means that an earlier summary was open to view all along, so the event
    // announces the new one instead of the tip.
    if (summaryState.value === AllSummaryState.COMPLETED) {
      eventBus.emit('LECTURE_ASSISTANT', { command: 'ASSISTANT_UPDATE_LESSON_SUMMARY', val: { taskId } })
      return
    }
    summaryState.value = AllSummaryState.COMPLETED
    visibleSummaryTip.value = true
  }

  function onFailed(message = ''): void {
    stopPolling()
    taskError.value = message
    visibleSummaryFailed.value = true
    // An earlier summary can still be opened.
    if (summaryState.value === AllSummaryState.GENERATING) summaryState.value = AllSummaryState.NOT_START
  }

  function handleConfirmStopSummaryTask(): void {
    if (!task.value) return
    const { taskId } = task.value
    // A finished summary keeps its state while a new one is made, so it can still be opened.
    if (summaryState.value !== AllSummaryState.COMPLETED) summaryState.value = AllSummaryState.GENERATING
    bridge.send('send-msg-to-lecture-assistant', {
      op: 'GenerateSummary',
      data: { taskId, createNewTask: true },
    })
    checkSummaryState(taskId)
  }

  function openSummary(): void {
    openPage({ name: 'summary', query: { refresh: String(canGenerateSummary.value) } })
  }

  // Does nothing while a summary is being made, or before the first one may be requested.
  function handleLessonSummary(): void {
    if (summaryState.value === AllSummaryState.COMPLETED) openSummary()
    else if (summaryState.value === AllSummaryState.NOT_START && canGenerateSummary.value)
      handleConfirmStopSummaryTask()
  }

  eventBus.handle('LESSON', {
    ASSISTANT_UPDATE_LESSON_SUMMARY() {
      // Asked again while it takes long: the new task has hardly heard anything, so go on with the old one.
      if (taskQueryTimer === undefined || canGenerateSummary.value) handleConfirmStopSummaryTask()
    },
  })

  return {
    summaryState,
    canGenerateSummary,
    visibleSummaryTip,
    visibleSummaryFailed,
    taskError,
    checkLessonSummary,
    handleLessonSummary,
    viewSummary(): void {
      openSummary()
      visibleSummaryTip.value = false
    },
    closeSummaryTip: () => void (visibleSummaryTip.value = false),
    closeSummaryFailed: () => void (visibleSummaryFailed.value = false),
  }
}
