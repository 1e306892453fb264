import type { MeetingMode } from '@/shared/constants'
import type { Id } from '@/shared/records/id'
import type { Meeting, ScreenSource, ShareInfo, Speaker } from '@/shared/records/meeting'
import { setters } from '../setters'

export interface MeetingState {
  /** Change fields of the current record and pass it back whole. */
  meeting: Meeting
  meetingSDK: '' | 'tencent' | 'local' | 'varizada'
  meetingLayout: MeetingMode
  /** The local user's id in the meeting. */
  local: Id
  localSharing: boolean
  speakers: Speaker[]
  /** Members on screen: the teacher, the local user, and anybody with audio or video; audio first. */
  activeSpeakers: Speaker[]
  shareInfo: ShareInfo | null
  screenInfos: { request: boolean; displays: ScreenSource[]; windows: ScreenSource[] }
  /** Student mode: the user has joined the meeting, is barred from it. */
  isLocalJoin: boolean
  isBanned: boolean
  /** A Tencent Meeting runs for the lesson, and its invitation. */
  enableTXMeet: boolean
  invitationLink: string
}

export const meetingState = (): MeetingState => ({
  meeting: {
    joined: false,
    status: 0,
    canEnableMic: true,
    canEnableCamera: true,
    audio: false,
    video: false,
    active: false,
    screen: 0,
    otherscreen: false,
    bandevice: 0,
    bandeviceTip: false,
    forceMute: false,
    fssState: 0,
  },
  meetingSDK: '',
  meetingLayout: 0,
  local: 0,
  localSharing: false,
  speakers: [],
  activeSpeakers: [],
  shareInfo: { id: 0, type: '', width: 0, height: 0, uid: 0, sharename: '' },
  screenInfos: { request: false, displays: [], windows: [] },
  isLocalJoin: false,
  isBanned: false,
  enableTXMeet: false,
  invitationLink: '',
})

export const meetingMutations = {
  ...setters<MeetingState>()({
    setMeeting: 'meeting',
    setMeetingSDK: 'meetingSDK',
    setMeetingLayout: 'meetingLayout',
    setLocal: 'local',
    setLocalSharing: 'localSharing',
    setSpeakers: 'speakers',
    setActiveSpeakers: 'activeSpeakers',
    setShareInfo: 'shareInfo',
    setScreenInfos: 'screenInfos',
    setIsLocalJoin: 'isLocalJoin',
    setIsBanned: 'isBanned',
    setEnableTXMeet: 'enableTXMeet',
    setInvitationLink: 'invitationLink',
  }),
  /** For changes in quick succession: with `setMeeting` the second would undo the first, which is not back yet. */
  changeMeeting(state: MeetingState, changes: Partial<Meeting>) {
    state.meeting = { ...state.meeting, ...changes }
  },
  /** Two quick clicks must cancel out, also when the first has not come back yet. */
  toggleMeetingDevice(state: MeetingState, device: 'audio' | 'video') {
    state.meeting = { ...state.meeting, [device]: !state.meeting[device] }
  },
}
