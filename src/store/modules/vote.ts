import { setters } from '../setters'

export interface VoteState {
  /** The answer devices' rush race is shown over the lesson page. */
  visibleRush: boolean
}

export const voteState = (): VoteState => ({ visibleRush: false })

export const voteMutations = setters<VoteState>()({ 'vote/setVisibleRush': 'visibleRush' })
