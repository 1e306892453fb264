/** The AI study tasks of the lesson in the window's token. */
import type { Id } from '../records/id'
import type { InstructionTaskInfo, InstructionTaskStudent } from '../records/study-tasks'

export interface Endpoints {
  /** Gives the class a task. The socket announces it. */
  'POST /api/v3/lesson/ai-task/send': {
    request: { instructionId: Id; taskName: string; hasEndBtn: number; limit: number }
  }
  'POST /api/v3/lesson/ai-task/stop': { request: { taskId: Id } }
  'GET /api/v3/lesson/ai-task/list': {
    /** 0 for all tasks, 1 for those that are running. */
    request: { status: 0 | 1 }
    reply: { tasks: InstructionTaskInfo[] } | null
  }
  /** The students who have started, in that order. */
  'GET /api/v3/lesson/ai-task/student-list': {
    request: { taskId: Id; pageIndex: number; pageSize: number; status: '1,2' }
    reply: {
      startTime: number
      currentTime: number
      endTime?: number
      limit: number
      list: InstructionTaskStudent[]
      totalCount: number
    } | null
  }
  'GET /api/v3/lesson/ai-task/student-detail': {
    request: { taskId: Id; identityId: Id }
    reply: InstructionTaskStudent | null
  }
}
