import type { Id } from '../records/id'

/** Who has received a red packet. Amounts are in fen, times in milliseconds since the epoch. */
export interface IssueList {
  teacherName: string
  teacherAvatar: string
  issueList: { avatar: string; userName: string; createTime: number; issueAmount: number }[]
}

export interface Endpoints {
  'GET /api/v3/lesson/redenvelope/issue-list': { request: { redEnvelopeId: Id }; reply: IssueList }
}
