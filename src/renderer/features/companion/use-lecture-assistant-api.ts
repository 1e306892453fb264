import { API } from '@/renderer/common/api'
import { callService, type CallResult } from '@/renderer/common/call-service'
import { changeLesson } from '@/renderer/features/lesson/change-lesson'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import type { SummaryTaskState } from '@/shared/ai-constants'
import type { LectureAssistantState } from '@/shared/constants'
import type { AIAgent, LessonSummary } from '@/shared/records/ai'
import { ref } from 'vue'

declare global {
  interface Window {
    /** The companion's agent, for all pages over the lesson. */
    LectureAssistantCurrentAgent?: AIAgent
  }
}

/** How often the companion was switched on or off. */
let choices = 0

/** Calls about the current lesson's companion. None rejects: a failure is logged and resolves to nothing. */
export function useLectureAssistantApi() {
  const { untilAnswered } = useLessonSession()
  const taskState = ref<{ state: SummaryTaskState; msg?: string }>()

  async function queryTaskState(taskId: string) {
    const reply = await callService('POST', API.query_lecture_assistant_speech_task, { taskId })
    if (!reply.data) return void console.log('queryTaskState:', reply)
    taskState.value = { state: reply.data.taskState, msg: reply.data.errorMessage }
    return reply.data
  }

  async function stopSpeechTask(taskId?: string): Promise<void> {
    if (!taskId) return
    const reply = await untilAnswered(() =>
      callService('POST', API.stop_lecture_assistant_speech_task, { taskId }),
    )
    if (reply.ok) console.log('stop speech task success')
    else console.log('stopSpeechTask:', reply)
  }

  /** Without data while there is no summary. */
  async function getLessonSummary(): Promise<CallResult<LessonSummary | null>> {
    const reply = await callService('POST', API.query_lecture_assistant_summary, {})
    if (!reply.ok) console.log('getLessonSummary:', reply)
    return reply
  }

  /**
   * Switches the companion on or off, and tells the service, for when the lesson is entered again. Resolves to false if it
   * refuses, and not at all if a newer choice has come first.
   */
  async function toggleLectureAssistant(permission: LectureAssistantState): Promise<boolean> {
    const choice = ++choices
    void changeLesson({ lessonCompanionState: permission })
    const fields = { lessonCompanionPermission: permission }
    const reply = await untilAnswered(() =>
      choice === choices
        ? callService('POST', API.toggle_lecture_assistant, fields)
        : new Promise<never>(() => {}),
    )
    if (!reply.ok) console.log('toggleLectureAssistant:', reply)
    return reply.ok
  }

  return { taskState, queryTaskState, stopSpeechTask, getLessonSummary, toggleLectureAssistant }
}
