import type { NoData } from '.'
import type { Id } from '../records/id'
import type { MeetingAccount } from '../tencent-meeting'

export interface Endpoints {
  'POST /api/v3/lesson/meeting/join': { request: { video: boolean; audio: boolean } }
  'POST /api/v3/lesson/meeting/leave': NoData
  'GET /api/v3/lesson/meeting/tencent/meeting-info': {
    request: { lessonId: Id }
    reply: { accountType: number }
  }
  'POST /api/v3/lesson/meeting/tencent/end': NoData
  'GET /api/v3/lesson/meeting/tencent/check-bind': { reply: { bind: boolean; bindList: MeetingAccount[] } }
}
