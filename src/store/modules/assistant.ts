/*
 * Defines the assistant's part of the store: the initial state, and mutations that each name the
 * field they set. `definition.ts` puts the state under `assistant` and joins the mutations with
 * the others.
 */
import type { CommandPromptTeam, Conversation } from '@/shared/records/ai'
import type { Id } from '@/shared/records/id'
import { setters } from '../setters'

/** What the assistant window's pages share. */
export interface AssistantState {
  conversations: Conversation[]
  currConversationId: Id | null
  commandPromptList: CommandPromptTeam[]
}

export const assistantState = (): AssistantState => ({
  conversations: [],
  currConversationId: null,
  commandPromptList: [],
})

/**
 * The prefix matters: `commitAny` takes the state's key from the text before the slash, and
 * without a slash would pass the root state.
 */
export const assistantMutations = setters<AssistantState>()({
  'assistant/setConversations': 'conversations',
  'assistant/setCurrConversationId': 'currConversationId',
  'assistant/setCommandPromptList': 'commandPromptList',
})
