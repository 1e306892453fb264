import type { Id } from './id'

/** An AI study task: students work on one of the agent's prompts in a conversation with the model. */
export interface InstructionTaskInfo {
  taskId: Id
  taskName: string
  status: InstructionTaskStatus
  startTime: number
  /** Absent while it runs. */
  endTime?: number
  /** The service's clock. */
  currentTime: number
  /** -1 for none. */
  limit: number
  /** Students who have started. */
  inProcessCount: number
  notStartCount: number
}

export const InstructionTaskStatus = { RUNNING: 1, ENDED: 2 } as const
export type InstructionTaskStatus = (typeof InstructionTaskStatus)[keyof typeof InstructionTaskStatus]

export interface InstructionTaskMessage {
  id: Id
  /** 0 for what the student wrote. */
  ask_id: Id
  /** Markdown, if the model wrote it. */
  content: string
}

/** A student's conversation in a task, oldest message first. */
export interface InstructionTaskStudent {
  identityId: number
  name: string
  avatar: string
  content: InstructionTaskMessage[]
}
