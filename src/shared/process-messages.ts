/**
 * Messages from one window's page to another's, relayed by the main process and delivered on
 * "message-from-process". One table for each receiving window gives the `data` by `op`. A new message is a line here.
 */
import type {
  AgentConfig,
  AIAgent,
  InstructionPrompt,
  SpeechSubtitle,
  SpeechTask,
  SpokenSentence,
  TTSAudioPlayConfig,
} from './records/ai'
import type { Id } from './records/id'
import type { SpeechCommandKey } from './voice-commands'

export type AskAICommand = 'KnowledgeExplanation' | 'AskAI'

/** The microphone's level. `regular` is false when it failed or there is none. */
export interface MicrophoneLevel {
  regular: boolean
  volume: number
  /** The speech service is away. */
  cannotTranscribe?: boolean
}

/** A command that was heard, or a state of the recognition. `sentence` is what the teacher said. */
export interface HeardCommand {
  key: SpeechCommandKey
  sentence?: string
  /** The command ends the time in which the companion listens for one. */
  canEndWakeUp?: boolean
}

interface ToMain {
  // From the companion
  LectureAssistantReady: { TTSAudioPlayConfig: TTSAudioPlayConfig }
  LectureAssistantFold: { fold: boolean }
  AgentConfig: AgentConfig
  SendCurrentAgent: AIAgent
  SpeechTask: SpeechTask
  SpeechVolume: MicrophoneLevel
  ExecSpeechCommand: HeardCommand
  /** The reply so far, or the error's text. */
  SendStreamingText: { text: string }
  StreamingEnd: object
  /** The sentence so far. */
  SpeechToText: { index: number; text: string }
  /** `sentence`: everything since the wake word. */
  SpeechRecognitionCommandSentence: SpokenSentence & { sentence: string }
  SentenceEnd: object
  /** A spoken question has gone to the agent. */
  SubmitPrompt: { prompt: string }
  /** In seconds. */
  TTSPlayTimeupdate: { currentTime: number }
  TTSPlaySubtitles: { subtitles: SpeechSubtitle[] }
  TTSAudioPlayConfig: { TTSAudioPlayConfig: TTSAudioPlayConfig }
  // From the instruction window
  PublishInstructionTask: { instructionId: Id; taskName: string; hasEndBtn: 0; limit: -1 }
  /** A route of the lesson page. */
  CheckInstructionTaskDetail: { name: 'instruction-task-detail'; params: { taskid: Id } }
}

interface ToLectureAssistant {
  MyAgents: AIAgent[]
  /** Ends the running speech task, whose summary is wanted, and starts the next. */
  GenerateSummary: { taskId: string; createNewTask: true }
  ChangeMicrophone: { deviceId: string }
  StopGenerating: object
  /** Both toggle between playing and pausing. */
  TTSStartPlay: object
  TTSStopPlay: object
  /** A capture has started; the companion answers "hello". */
  ScreenshotReady: object
  /** A picture to explain at once, or to attach to the teacher's question. Its size is in pixels. */
  ASK_AI: { from: 'screenshot'; command: AskAICommand; url: string; size: { width: number; height: number } }
  UseCommand: { command: InstructionPrompt }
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
