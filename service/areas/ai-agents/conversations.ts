import type { ReplyFeedback } from '@/shared/endpoints/ai-agents'
import type { Conversation, TalkRecord } from '@/shared/records/ai'
import { refusal, ServiceError } from '../../core/errors'
import { perWorld } from '../../core/state'
import type { World } from '../../core/world'
import type { Person } from '../people/people'

export interface StoredConversation {
  id: number
  owner: Person
  capabilityId: number
  /** What it is about: the type and the id of the entity. */
  entity: string
  name: string
  created: Date
  /** In order of time. */
  talks: TalkRecord[]
}

export const conversationsOf = perWorld(() => new Map<number, StoredConversation>())

/** What teachers found wrong, by the reply's id. */
export const feedbackOf = perWorld(() => new Map<number, ReplyFeedback>())

export function findConversation(world: World, person: Person, id: number | undefined): StoredConversation {
  const conversation = conversationsOf(world).get(id ?? 0)
  if (conversation?.owner !== person) throw new ServiceError(refusal.notAllowed, '会话不存在')
  return conversation
}

/** A model's reply to the person. */
export function findReply(world: World, person: Person, id: number | undefined): TalkRecord {
  for (const { owner, talks } of conversationsOf(world).values()) {
    const reply = talks.find(talk => talk.id === id && talk.user_id === 0)
    if (reply && owner === person) return reply
  }
  throw new ServiceError(refusal.notAllowed, '消息不存在')
}

export function conversationRecord({ id, name, created, talks }: StoredConversation): Conversation {
  const first = talks.find(({ user_id }) => user_id !== 0)
  return {
    id,
    name,
    created: created.toISOString(),
    ...(first && { start_talks: { user_send: { content: first.content } } }),
  }
}

/** Pages are counted from the newest talk; each is in order of time. */
export function talkPage({ talks }: StoredConversation, page: number, size: number): TalkRecord[] {
  const end = talks.length - (page - 1) * size
  return end > 0 ? talks.slice(Math.max(0, end - size), end) : []
}
