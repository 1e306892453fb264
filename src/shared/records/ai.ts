import type { FeedbackValue, MessageRole, TTSPlayState } from '../ai-constants'
import type { Id } from './id'

/** An AI agent that the teacher may talk to. */
export interface AIAgent {
  id: number
  name: string
  university_id?: number
  /** An `AgentCategory`. */
  category?: number
  level?: number
  desc?: string
  provider?: string | number
  appid_list?: unknown[]
}

/** What an agent can do in one `AgentCategory`. */
export interface AgentCapability {
  id: number
  category: number
  cards_prompt_list?: CommandPromptTeam[]
  extra_info?: AgentConfig | null
}

/** The lecture companion's settings for an agent. */
export interface AgentConfig {
  name?: string
  /** The phrase that wakes the companion. */
  voice_wake_up_words?: string
  [setting: string]: unknown
}

export interface Conversation {
  id: Id
  name: string
  created?: string | number
  /** Its first question. */
  start_talks?: { user_send?: { content: string } }
}

/** One question or reply in a conversation's history. */
export interface TalkRecord {
  id: Id
  /** The question that it answers. */
  ask_id?: Id
  /** 0 for the model's replies. */
  user_id: number
  content: string
  ds?: string | number
  provider?: string | number
  is_like?: FeedbackValue
}

/** An entry of a chat page's list. */
export interface ChatMessage {
  id: Id
  role: MessageRole
  /** Markdown. */
  content: string
  /** When it was made, in milliseconds; absent in the history. */
  dt?: number
  /** The quick command that the question was made with, or 0. */
  templateId?: number
  /** For replies: the question's id, and its text if it was asked since the page opened. */
  promptId?: Id
  prompt?: string
  isGenerate?: boolean
  visibleRegenerate?: boolean
  feedback?: FeedbackValue
  provider?: string | number
  ds?: string | number
}

/** Ready-made prompts, in groups. A part in square brackets is for the teacher to fill in. */
export interface CommandPromptTeam {
  team_id: Id
  team_name: string
  prompts: CommandPrompt[]
}

export interface CommandPrompt {
  id: Id
  short_name: string
  prompt: string
}

/** Groups and commands as the instruction window lists them. */
export interface InstructionPromptTeam {
  id: Id
  name: string
}

export interface InstructionPrompt {
  id: Id
  title: string
  intro?: string
  prompt?: string
  [field: string]: unknown
}

/** The service's record of the recording of a lesson's speech. */
export interface SpeechTask {
  taskId: string
  /** The transcription service's own id. */
  tingwuTaskId?: string
  /** The transcription's socket. It holds a credential: never log it. */
  metingJoinUrl?: string
  fileIndex?: number
}

/** Reading replies aloud: settings and state. */
export interface TTSAudioPlayConfig {
  /** Replies may be read aloud at all. */
  playPerm: boolean
  /** The teacher's switch. */
  playToggle: boolean
  playState: TTSPlayState
  /** The message that is being read. */
  playRecord: { id: Id; state: TTSPlayState } | null
}

/** A piece of spoken text: its position in the text, and when it begins, in milliseconds. */
export interface SpeechSubtitle {
  text: string
  index: number
  begin: number
}

/** The sentence that is being recognised. */
export interface SpokenSentence {
  /** Unique, whereas `index` and `beginTime` begin again with each transcription. */
  id: number
  index?: number
  beginTime?: number
  result?: string
  words?: unknown
  lastTime?: number
}

/** A node of a mind map, with those below it. */
export interface MindMapNode {
  id: Id
  name: string
  /** 1 for the root. */
  level?: number
  /** All ancestors, the root first. */
  parent_ids?: Id[]
  /** Shown while the node is folded. */
  children_cnt?: number
  children?: MindMapNode[]
}

/** What was taught: a mind map of the whole lesson, and one for each part of it. */
export interface LessonSummary {
  overallMindMap?: MindMapNode
  mindMapList?: MindMapNode[]
}
