import type { AgentCategory, ConversationEntityType, FeedbackValue } from '../ai-constants'
import type {
  AgentCapability,
  AIAgent,
  Conversation,
  InstructionPrompt,
  InstructionPromptTeam,
  TalkRecord,
} from '../records/ai'
import type { Id } from '../records/id'
import type { OssCredentials } from './uploads'

export interface Endpoints {
  'GET /c27/online_courseware/lmr/agent/': {
    request: { source: 'desktop' }
    reply: { results?: AIAgent[] } | null
  }
  /** An agent has one capability for each of its categories. */
  'GET /c27/online_courseware/lmr/agent/{id}/capability/': { reply: AgentCapability[] }

  'GET /c27/online_courseware/capability-conversation/': {
    request: { capability_id: Id } & ConversationOwner
    reply: { results: Conversation[] }
  }
  'POST /c27/online_courseware/capability-conversation/': {
    request: { capability_id: Id; name: string } & ConversationOwner
    reply: Conversation
  }
  'DELETE /c27/online_courseware/capability-conversation/{pk}/': object
  /** The first page holds the newest records; each page is in order of time. */
  'GET /c27/online_courseware/capability-conversation/{pk}/talk_records/': {
    request: { page: number; page_size: number }
    reply: { results: TalkRecord[]; total_count: number }
  }
  /** Answered by a stream of `StreamReplyChunk`s, with a line break between them. */
  'POST /api/v3/ai/online-courseware/capability-conversation/send-message-stream': {
    request: SendMessageRequest
    reply: unknown
  }

  'POST /c27/online_courseware/lmr/ai_qa/{agent_id}/like/feedback/': {
    request: { answer_record_id: Id; is_like: FeedbackValue }
  }
  'GET /c27/online_courseware/lmr/ai_qa/{agent_id}/step/feedback/detail/': {
    request: { university_id?: number; answer_record_id: Id }
    reply: ReplyFeedback | null
  }
  /** Creates the feedback, or replaces an earlier one. */
  'POST /c27/online_courseware/lmr/ai_qa/{agent_id}/step/feedback/?university_id={university_id}': {
    request: ReplyFeedback & {
      is_add_to_answer_lib: boolean
      agent_id: number
      question_record_id?: Id
      answer_record_id: Id
    }
    reply: ReplyFeedback
  }

  /** The lecture companion's agents for a classroom. */
  'GET /c27/online_courseware/lmr/agent/category_permission/': {
    request: { classroom_id?: Id; university_id?: number }
    reply: { results: AgentPermission[] }
  }
  'GET /c27/online_courseware/agent/prompt/category_teams/': {
    request: { agent_id: Id; category: AgentCategory }
    /** `id` is the capability's. */
    reply: { id: Id; teams: InstructionPromptTeam[] }
  }
  'GET /c27/online_courseware/agent/prompt/': {
    request: { agent_id: Id; capability_id: Id; team_id: Id; page: number; page_size: number }
    /** `count` is the team's total. */
    reply: { count: number; results: InstructionPrompt[] }
  }

  'GET /pc/oss_sts_token/ai_conversation/': {
    request: { agent_id?: Id; conversation_id: string; uv_id?: Id }
    reply: AttachmentAccess
  }
  'GET /v/course_meta/user_info': { reply: { user_profile?: { phone_number?: string } } }
}

interface ConversationOwner {
  entity_type: ConversationEntityType
  entity_id: Id
}

export interface SendMessageRequest {
  conversationId: Id | null
  messageInfo: {
    /** The quick command that the text was made with, or 0. */
    template_id: Id
    source: 0
    content: string
    /** The lecture companion's usage report. */
    ext?: { report: { ent: number; voice_id?: string } }
  }
}

/** An object of a streamed reply. */
export interface StreamReplyChunk {
  reply_id?: Id
  send_id?: Id
  /** Pieces of the reply's text; `message` follows `content`. */
  content?: string
  message?: string
  /** Ends the reply. */
  usage?: unknown
  success?: boolean
  msg?: string
  /** Other than 0 for an error, which ends the reply. */
  code?: number
}

/** What a teacher finds wrong with a reply. */
export interface ReplyFeedback {
  /** Ids of `feedbackReasons`. */
  feed_tags: number[]
  content: string
  user_answer: string
}

export interface AgentPermission {
  agent_id: number
  agent_name: string
  university_id: number
  level: number
  category: number
  /** The lecture companion is on by default. */
  switch?: boolean | number
  has_permission: boolean
}

/** Where a chat's attachments are stored. Stored files are read from `cdn_host` if it is set. */
export interface AttachmentAccess {
  cdn_host?: string
  credentials: OssCredentials
}
