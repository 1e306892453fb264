/**
 * Messages from one window's page to another's, relayed by the main process and delivered on
 * "message-from-process". One table for each receiving window gives the `data` by `op`. A new message is a line here.
 */
import type { Id } from './records/id'

export type AskAICommand = 'KnowledgeExplanation' | 'AskAI'

interface ToMain {
  PublishInstructionTask: { instructionId: Id; taskName: string; hasEndBtn: 0; limit: -1 }
  /** A route of the lesson page. */
  CheckInstructionTaskDetail: { name: 'instruction-task-detail'; params: { taskid: Id } }
}

interface ToLectureAssistant {
  /** A capture has started; the companion answers "hello". */
  ScreenshotReady: object
  /** A picture to explain at once, or to attach to the teacher's question. Its size is in pixels. */
  ASK_AI: { from: 'screenshot'; command: AskAICommand; url: string; size: { width: number; height: number } }
  /** The companion answers "currentAgent". */
  GetCurrentAgent: undefined
}

interface ToInstruction {
  currentAgent: { id?: Id }
  changeAgent: { id?: Id }
  routeTo: { router: string }
  sendInstruction: { task: Id }
  finishInstruction: { task: Id }
}

interface ToScreenshot {
  /** A companion is open, so the AI buttons can be shown. */
  hello: { commands: unknown[] }
}

interface Tables {
  main: ToMain
  'lecture-assistant': ToLectureAssistant
  instruction: ToInstruction
  screenshot: ToScreenshot
}

type Messages<Table> = {
  [Op in keyof Table]: Table[Op] extends undefined
    ? { op: Op; data?: undefined }
    : { op: Op; data: Table[Op] }
}[keyof Table]

/** Any message between windows, or any for the given window. */
export type ProcessMessage<Target extends keyof Tables = keyof Tables> = {
  [Each in Target]: Messages<Tables[Each]>
}[Target]
