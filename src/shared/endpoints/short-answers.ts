import type { Id } from '../records/id'
import type { ShortAnswerResult } from './problems'

export interface AnswerAuthor {
  name: string
  avatar: string
}

/** One student's answer. All times are in milliseconds since the epoch. */
export interface SubjectiveAnswer {
  /** Its number within the problem. */
  index: number
  result?: ShortAnswerResult
  user: AnswerAuthor
  time: number
}

/** A team's newest answer. */
export interface TeamAnswer {
  resultInfo: { index: number; result?: ShortAnswerResult; resultId: Id; submitTime: number }
  teamInfo: { teamId?: Id; teamName: string; memberList: Pick<AnswerAuthor, 'avatar'>[] }
  scoreInfo: { score: number; totalScore: number }
}

/** Present exactly when the problem was sent to a grouping. */
interface Grouped {
  groupInfo: { groupId: Id; groupName: string }
}

/** One of a team's submissions. */
export interface TeamSubmission {
  id: Id
  user: AnswerAuthor
  result?: Partial<ShortAnswerResult>
  submitTime?: number
}

export type AnswerPage =
  { count: number; list: SubjectiveAnswer[] } | (Grouped & { resultList: TeamAnswer[] })

export type SingleAnswer =
  | (Partial<ShortAnswerResult> & { user: AnswerAuthor; submitTime?: number })
  /** `extra` has the numbers of the next and the previous answer, where there is one. */
  | (Grouped & TeamAnswer & { extra: { nextIndex?: number | null; lastIndex?: number | null } })

/** Where a student stands with a problem that was sent to a grouping. */
export interface TeamStatus {
  /** `teamId` is 0 or absent for a student without a team. */
  teamInfo?: { teamId?: Id }
  /** This student has answered; each may do so once. */
  userAnswered: boolean
  /** The service puts this student into a temporary team of one. */
  user_force_temp_team: boolean
  /** `lastAnswerUserId` is empty until somebody in the team has answered. */
  lastResult?: {
    result?: ShortAnswerResult
    lastAnswerUserId?: Id
    lastAnswerUserName?: string
    submitTime?: number
  }
}

export interface TeamDetail {
  teamName: string
  memberCount: number
  memberList: { avatar: string; userName: string }[]
}

export interface Endpoints {
  'GET /api/v3/lesson/problem/group/subjective/status': {
    request: { problem_id: Id; group_id: Id }
    reply: TeamStatus
  }
  'GET /api/v3/group/team/detail': { request: { team_id: Id }; reply: TeamDetail }
  /** Newest first. `last_index` is that of the last entry so far, or -1 for the first page. */
  'GET /api/v3/lesson/problem/subj-list': {
    request: { problem_id: Id; last_index: number; size: number }
    reply: AnswerPage
  }
  'GET /api/v3/lesson/problem/subj-list-count': { request: { problem_id: Id }; reply: { count: number } }
  'GET /api/v3/lesson/problem/subj-result': { request: { problem_id: Id; index: Id }; reply: SingleAnswer }
  'GET /api/v3/lesson/problem/group/subjective/list': {
    request: { problem_id: Id; team_id: Id }
    reply: { list: TeamSubmission[] }
  }
}
