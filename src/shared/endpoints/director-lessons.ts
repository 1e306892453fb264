import type { Roles } from '../constants'
import type { BusinessCard, DirectorMember } from '../records/director'
import type { Id } from '../records/id'

interface GuestChange {
  request: { liveCasterId: number; identityIds: Id[] }
}

/** What a director lesson's first hello needs. */
export interface StartedLesson {
  lessonId: string
  lessonToken: string
  identityId: Id
  role?: Roles
}

/** The people of a director's scheme, and the lesson that it becomes. */
export interface Endpoints {
  'GET /api/v3/live/caster/members': {
    request: { liveCasterId: number; classroomId: number }
    reply: DirectorMember[] | null
  }
  'POST /api/v3/live/caster/add-guest': GuestChange
  'POST /api/v3/live/caster/remove-guest': GuestChange
  /** `expireTime` is in seconds since 1970. */
  'POST /api/v3/live/caster/invite-code': {
    request: { liveCasterId: number; classroomId: number }
    reply: { qrImage: string; expireTime?: number } | null
  }
  /** One record for each language; none for a person without a card. */
  'GET /api/v3/live/caster/business-card': {
    request: { liveCasterId: number; identityId: Id }
    reply: BusinessCard[] | null
  }
  'POST /api/v3/live/caster/business-card': {
    request: { liveCasterId: number; list: Partial<BusinessCard>[] }
  }
  /** Ends the lesson that runs in the classroom. Answers HTTP 401 to a member who does not teach there. */
  'POST /api/v3/live/caster/start': {
    request: { liveCasterId: number; classroomId: number; title: string; mode: number }
    reply: StartedLesson
  }
  'POST /api/v3/live/caster/end': { request: { liveCasterId: number } }
}
