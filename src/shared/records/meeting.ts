import type { InteractiveStatus, ShareType } from '../constants'
import type { Id } from './id'

/** What the service tells about the running meeting. */
export interface MeetingConfig {
  /** The engine: 2 Tencent TRTC, 3 the school's own video server; and its credentials. */
  provider?: number
  appId?: Id
  token?: string
  channel?: Id
  liveAppId?: Id
  bizId?: Id
  privateMapKey?: string
  /** A screen share that is already running. */
  shareInfo?: { shareId: Id; shareName: string; identityId: Id }
}

/** The lesson's video meeting as this client takes part in it. */
export interface Meeting extends MeetingConfig {
  joined: boolean
  status: InteractiveStatus
  /** Whether a microphone and a camera exist. */
  canEnableMic: boolean
  canEnableCamera: boolean
  /** Whether the local microphone and camera are on. */
  audio: boolean
  video: boolean
  active: boolean
  /** The local screen share; 0 for none, a new number for each source picked. */
  screen: number
  /** Somebody else shares a screen, and who. */
  otherscreen: boolean
  shareName?: string
  /** Students may not switch on their devices, may not share their screens. */
  bandevice: number
  fssState: number
  bandeviceTip: boolean
  forceMute: boolean
  hasAudioAuth?: boolean
  hasVideoAuth?: boolean
  /** The computer's sound is shared with the screen. */
  screenAudio?: boolean
}

/** The director's windows join a meeting under the teacher's identity id with these endings. They only watch. */
export const directorSuffixes = { station: '_p', lesson: '_d1' } as const

export const isDirectorWindow = (uid: Id): boolean =>
  Object.values(directorSuffixes).some(suffix => String(uid).endsWith(suffix))

/** A consumer of the SFU room client, or the producer of the own camera. */
export interface MediaHandle {
  id: string
  track?: unknown
}

/** Somebody in the meeting. */
export interface Speaker {
  id: Id
  /** Id inside the meeting engine. */
  uid: Id
  name: string
  avatar?: string
  role?: string
  audio: boolean
  video: boolean
  /** Is speaking. */
  active: boolean
  joined?: boolean
  identityId?: Id
  hasAudioAuth?: boolean
  hasVideoAuth?: boolean
  /** Media handles of the window; they never leave it. */
  audioConsumer?: MediaHandle | null
  videoConsumer?: MediaHandle | null
}

/** The screen share that runs in the meeting. */
export interface ShareInfo {
  shareid?: Id
  sharename: string
  /** Identity id of the sharer. */
  uid: Id
  id?: Id
  /** Empty before the first share. The TRTC engine calls a window 0. */
  type?: ShareType | 0 | ''
  /** Of the screen or window that the user has chosen. */
  name?: string
  width?: number
  height?: number
  video?: boolean
  /** The shared window is our own. */
  isLumora?: boolean
}

export interface ScreenSource {
  id: string
  name: string
  /** Its thumbnail as a data URL. */
  image: string
  displayId: string
}
