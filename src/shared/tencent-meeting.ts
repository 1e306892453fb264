/** What the client and the service's embedded Tencent Meeting page say to each other. */
import type { Lesson } from './records/lesson'
import type { ScreenSource } from './records/meeting'
import type { SystemInfo } from './records/system'

/** A Tencent Meeting account that is linked to a user of the service. */
export interface MeetingAccount {
  openId: string
  username: string
  accountType: number
}

/** The service gets no cloud recording of a free account's meetings, so the client records the screen. */
export const isFreeAccount = ({ accountType }: Pick<MeetingAccount, 'accountType'>): boolean =>
  accountType === 0 || accountType === 5

/** Sent with `from` "authorize". */
export type MeetingPageMessage =
  | { op: 'ready' | 'authorize' | 'getlesson' | 'switchsuccess' | 'bindfail' }
  | { op: 'newmeeting' | 'startfail' | 'invite' | 'closed' }
  | { op: 'bindlist'; data: MeetingAccount[] }
  | { op: 'start-record'; meetingId?: string; sourceId?: string }

/** Sent with `from` "desktop" and `type` "action". */
export type ToMeetingPage =
  | {
      op: 'getlesson'
      data: { authorization: string; enableTXMeet: boolean; version: string } & Partial<Lesson>
    }
  | { op: 'switchaccount'; data: MeetingAccount }
  | { op: 'screensources'; data: ScreenSource[] }
  | { op: 'system'; data: SystemInfo }
  | { op: 'screenpermission'; data: { auth: string } }

/** The accounts that the user has linked, in the service's order. */
export interface MeetingBindState {
  bind: boolean
  bindList: MeetingAccount[]
}
