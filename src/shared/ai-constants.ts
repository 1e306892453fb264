/**
 * Names and values that the AI windows share with the service, with stored data and with each other. The voice
 * commands are in `voice-commands.ts`.
 */
type ValueOf<T> = T[keyof T]

// ── Local storage ───────────────────────────────────────────────────────────────────────────────────────

/** The agent that was selected last in the assistant, as JSON. */
export const AI_COURSE_KEY = 'AI_COURSE_KEY'

/** Followed by "_" and the user's id. The key exists while that user has turned the buttons beside shapes off. */
export const AI_ASSISTANT_TOOLBAR_DISABLE_KEY = 'AI_ASSISTANT_TOOLBAR_DISABLE_KEY'

/** What the chat input held when the teacher changed to speech. */
export const LECTURE_ASSISTANT_TEXT_INPUT_KEY = 'LECTURE_ASSISTANT_TEXT_INPUT_KEY'

/** Followed by the agent's id; holds an `AgentSkin`. */
export const LECTURE_ASSISTANT_SKIN_KEY = 'LECTURE_ASSISTANT_SKIN_KEY'

/** Followed by the lesson's id; holds the id of the agent that was chosen for the lesson. */
export const LECTURE_ASSISTANT_LESSON_KEY = 'LectureAssistantLesson_'

// ── Chat ────────────────────────────────────────────────────────────────────────────────────────────────

/** Who wrote a chat message (wire): SYSTEM is the model. */
export const MessageRole = { USER: 'user', SYSTEM: 'system', BUILTIN: 'builtin' } as const
export type MessageRole = ValueOf<typeof MessageRole>

/** A reply's rating (wire: `is_like`). */
export const FeedbackValue = { NONE: 0, GOOD: 1, BAD: -1 } as const
export type FeedbackValue = ValueOf<typeof FeedbackValue>

/** Category of an agent's capability (wire). */
export const AgentCategory = { STUDY_COMPANION: 1, PREPARATION_ASSISTANT: 2, LECTURE_ASSISTANT: 3 } as const
export type AgentCategory = ValueOf<typeof AgentCategory>

/** What a conversation belongs to (wire: `entity_type`). */
export const ConversationEntityType = {
  CLASSROOM: 1,
  RESOURCE: 2,
  GRAPH: 3,
  PREPARATION_ASSISTANT: 5,
  LECTURE_ASSISTANT: 8,
} as const
export type ConversationEntityType = ValueOf<typeof ConversationEntityType>

/** The assistant's built-in commands on quoted text. "{name}" in a prompt stands for the subject. */
export const QuickCommand = {
  REWRITE: {
    id: '1001',
    name: '改写',
    code: 'rewrite',
    prompt: '请改写以下内容，使其语句通顺、易读，没有错别字，也不改变原意',
  },
  TRANSLATE: {
    id: '1002',
    name: '翻译',
    code: 'translate',
    prompt: '请只把引用的内容翻译成自然、优美的英文',
  },
  EXPLAIN: { id: '1003', name: '解释', code: 'explain', prompt: '请作为“{name}”学科的讲师进行解释' },
  EXTRACT: {
    id: '1004',
    name: '重点提炼',
    code: 'extract',
    prompt: '请梳理以下内容，提炼出其中最重要的要点',
  },
  REFERENCE: { id: '1005', name: '引用', code: 'reference', prompt: '请作为“{name}”学科的讲师进行引用' },
} as const

/** How the assistant's window stands beside the presentation's. */
export const AssistantLayout = { INSERT: 'INSERT', LEFT_RIGHT: 'LEFT_RIGHT' } as const
export type AssistantLayout = ValueOf<typeof AssistantLayout>

/** What a teacher can find wrong with a reply, in the order in which it is offered. */
export const feedbackReasons = [
  { id: 1, label: '还不够好' },
  { id: 2, label: '与问题无关' },
  { id: 3, label: '内容不准确' },
  { id: 4, label: '有不实信息' },
  { id: 5, label: '缺少关键信息' },
] as const

export const FeedbackFormState = { DISABLE: 0, CAN_SUBMIT: 1, SUBMITTING: 2, SUBMITTED: 3 } as const
export type FeedbackFormState = ValueOf<typeof FeedbackFormState>

/** Sending a reply or a mind map to the class. */
export const ShareState = { NOT_START: 0, GENERATING: 1, UPLOADING: 2, SHARING: 3, DONE: 4 } as const
export type ShareState = ValueOf<typeof ShareState>

// ── The lecture companion ───────────────────────────────────────────────────────────────────────────────

/** Playback of a spoken reply. */
export const TTSPlayState = { UNPLAYED: 0, PLAYING: 1, PAUSE: 2, END: 3 } as const
export type TTSPlayState = ValueOf<typeof TTSPlayState>

/** The speech-synthesis client. */
export const TTSState = { UNINITIALIZED: -1, INITIALIZING: 0, READY: 1, STARTED: 2, CLOSED: 3 } as const
export type TTSState = ValueOf<typeof TTSState>

export const MultiModalInputType = { TEXT: 1, SPEECH: 2, FILE: 3 } as const
export type MultiModalInputType = ValueOf<typeof MultiModalInputType>

export const SpeechInputState = { NOT_START: 0, TRANSCRIPTION: 1, END: 2 } as const
export type SpeechInputState = ValueOf<typeof SpeechInputState>

/** Why the companion's input panel was closed. */
export const InputCloseScene = { CANCEL: 0, SEND: 1 } as const
export type InputCloseScene = ValueOf<typeof InputCloseScene>

/** The lesson's summary as the float layer shows it. */
export const AllSummaryState = { NOT_START: 0, GENERATING: 1, COMPLETED: 2 } as const
export type AllSummaryState = ValueOf<typeof AllSummaryState>

/** The summary's task (wire). COMPLETED and ERROR are final. */
export const SummaryTaskState = { NOT_START: 0, COMPLETED: 100, CALC: 101, ERROR: 201 } as const
export type SummaryTaskState = ValueOf<typeof SummaryTaskState>

/** Where the float layer's panels open: a vertical and a horizontal value, joined by a space. */
export const PopupDirection = { UP: 'UP', DOWN: 'DOWN', LEFT: 'LEFT', RIGHT: 'RIGHT' } as const
export type PopupDirection = ValueOf<typeof PopupDirection>

/** The logo's greeting. */
export const AssistantLogoState = {
  INIT: 0,
  LOADED: 1,
  SAY_HELLO: 2,
  LISTENING: 3,
  IN_ANIMATION: 4,
  DONE: 5,
} as const
export type AssistantLogoState = ValueOf<typeof AssistantLogoState>

export const MicrophoneStateEnum = { INIT: 0, WORKING: 1, ON_BREAK: 2, ERROR: 3 } as const
export type MicrophoneStateEnum = ValueOf<typeof MicrophoneStateEnum>

export const AgentSkin = { DEFAULT: 'DEFAULT', RED: 'RED' } as const
export type AgentSkin = ValueOf<typeof AgentSkin>

/** Where the teacher turned to the companion, for usage reports. */
export const ReportEntrance = {
  LECTURE_ASSISTANT_LOGO: 101,
  SCREENSHOT_EXPLANATION: 102,
  SCREENSHOT_ASK_AI: 103,
} as const
export type ReportEntrance = ValueOf<typeof ReportEntrance>

/** The companion's usage reports. */
export const AgentReportEvent = {
  AI_AGENT_LECTURE_ASSISTANT_SPEECH: 'ai_agent_vk_voicein',
  AI_AGENT_LECTURE_ASSISTANT_TTS: 'ai_agent_vk_voiceout',
  AI_AGENT_LECTURE_ASSISTANT_CLICK: 'ai_agent_vk_click',
  AI_AGENT_LECTURE_ASSISTANT_HB: 'ai_agent_hb',
} as const
