import { perWorld } from '../../core/state'

/** A message that the client shows on its home page. */
export interface SystemMessage {
  id: number
  title: string
  content: string
  link: string
  /** Person ids of those who saw it and of those who opened it. */
  exposures: Set<number>
  hits: Set<number>
}

export interface AiAgent {
  id: number
  name: string
  category: number
  level: number
  desc: string
  /** Person ids of the teachers who may use it. */
  users: Set<number>
}

export const systemMessagesOf = perWorld((): SystemMessage[] => [])
export const agentsOf = perWorld((): AiAgent[] => [])
