import type { SpeechTask } from '../records/ai'
import type { NoData } from './index'

/** The lecture companion's speech. All of them act on the lesson of the caller's check-in. */
export interface Endpoints {
  'POST /api/v3/ai-lesson-companion/create-task': { request: NoData; reply: SpeechTask }
  /** Keeps a task alive. */
  'POST /api/v3/ai-lesson-companion/ping': { request: { taskId: string } }
  /** A finished sentence. `contentIndex` is its number in the task's transcription. */
  'POST /api/v3/ai-lesson-companion/save-record': {
    request: { fileIndex?: number; contentIndex: number; content: string }
  }
  /** `intent` is the title of a `SpeechIntent`, or any other text. */
  'POST /api/v3/ai-lesson-companion/intent-recognize': {
    request: { text: string }
    reply: { intent: string }
  }
  /** Gives access to the speech synthesis. Never log the reply. */
  'POST /api/v3/ai-lesson-companion/get-flowing-speech-token': {
    request: NoData
    reply: { taskId: string; token: string; appkey: string }
  }
}
