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

export interface Conversation {
  id: Id
  name: string
  created?: string | number
  /** Its first question. */
  start_talks?: { user_send?: { content: string } }
}

/** Ready-made prompts, in groups. A part in square brackets is for the teacher to fill in. */
export interface CommandPromptTeam {
  team_id: Id
  team_name: string
  prompts: { id: Id; short_name: string; prompt: string }[]
}
