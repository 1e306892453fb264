import type { NoData } from '.'
import type { Id } from '../records/id'
import type { MeetingConfig } from '../records/meeting'
import type { MeetingBindState } from '../tencent-meeting'

/** An entry of the meeting's lists. */
export interface Participant {
  identityId: Id
  name: string
  avatar?: string
  role?: string
  video: boolean
  audio: boolean
}

export interface ShareRequest {
  shareId: Id
  shareName: string
  type: string
  width: number
  height: number
}

export interface MeetingReport {
  teacher_user_id: Id | null
  /** Seconds since the previous report. */
  interval: number
  event_type: 'heartbeat'
  app_version: string
  terminal_type: 'mac_desktop' | 'win_desktop'
  user_time: number
  /** The members whose camera is on. */
  videos: Id[]
  room_id?: Id
  is_teacher: 0 | 1
}

export interface Endpoints {
  'POST /api/v3/lesson/meeting/join': { request: { video: boolean; audio: boolean } }
  'POST /api/v3/lesson/meeting/leave': NoData
  'POST /api/v3/lesson/meeting/interactive': { request: { provider: number }; reply: MeetingConfig | null }
  'POST /api/v3/lesson/meeting/interactive/cancel': { reply: boolean }
  /** Null if no meeting is running. */
  'GET /api/v3/lesson/meeting/get-config': {
    /** A window of the director asks for a token under its own meeting user id. */
    request: { liveCasterIdentityId?: string }
    reply: MeetingConfig | null
  }
  'POST /api/v3/lesson/meeting/device': { request: { audio?: boolean; video?: boolean } }
  'POST /api/v3/lesson/meeting/share': { request: ShareRequest }
  'POST /api/v3/lesson/meeting/share/cancel': NoData
  'POST /api/v3/lesson/meeting/report': { request: MeetingReport }
  /** The teachers, and everybody whose microphone or camera is on. */
  'GET /api/v3/lesson/meeting/talk-list': { reply: { items?: (Participant & { meetingUID: Id })[] } | null }
  'GET /api/v3/lesson/meeting/member-list': {
    request: { page_size: number; current_page: number }
    reply: { items?: (Participant & { userId: Id })[] } | null
  }
  'GET /api/v3/lesson/meeting/forbidden-speech/state': { reply: { fsState: number; fssState: number } }
  /** 0 lifts the ban. 2 and 4 also ban the camera; 3 and 4 spare the other teachers. */
  'POST /api/v3/lesson/meeting/forbidden-speech/ops': { request: { fs_state: number }; reply: boolean }
  /** Who may share a screen: 0 the presenter, 1 all teachers, 2 everybody. */
  'POST /api/v3/lesson/meeting/forbidden-share-screen/ops': { request: { fss_state: number }; reply: boolean }
  'GET /api/v3/lesson/meeting/tencent/meeting-info': {
    request: { lessonId: Id }
    reply: { accountType: number }
  }
  'POST /api/v3/lesson/meeting/tencent/end': NoData
  'GET /api/v3/lesson/meeting/tencent/check-bind': { reply: MeetingBindState }
}
