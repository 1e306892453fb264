/** The lecture companion of the lesson in the window's token. */
import type { SummaryTaskState } from '../ai-constants'
import type { LectureAssistantState } from '../constants'
import type { LessonSummary } from '../records/ai'

export interface Endpoints {
  /** Ends a recording of the lesson's speech; its summary is made from then on. */
  'POST /api/v3/ai-lesson-companion/stop-task': { request: { taskId: string } }
  'POST /api/v3/ai-lesson-companion/query-task-state': {
    request: { taskId: string }
    reply: { taskState: SummaryTaskState; errorMessage?: string } | null
  }
  'POST /api/v3/ai-lesson-companion/query-lesson-summary': {
    request: Record<never, never>
    reply: LessonSummary | null
  }
  /** Whether the companion may listen to the lesson. */
  'POST /api/v3/ai-lesson-companion/update-config': {
    request: { lessonCompanionPermission: LectureAssistantState }
  }
  /** The teacher has chosen the companion's agent. */
  'POST /api/v3/lesson/update-ai-agent': { request: { agentId: number } }
}
