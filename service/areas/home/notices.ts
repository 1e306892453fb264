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

export const systemMessagesOf = perWorld((): SystemMessage[] => [])
