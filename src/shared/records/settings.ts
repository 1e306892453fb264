import type { RollcallModel, RollcallRange } from '../constants'
import type { DanmuStyle } from '../service-constants'

/** The teacher's settings. The optional ones are stored by the service. */
export interface NormalSet {
  /** Join a meeting with audio on, muted, with the camera off. */
  autoAudio: boolean
  silence: boolean
  noCamera: boolean
  /** Devices chosen for the meeting, by device id; empty for the system default. */
  speaker: string
  speakerLevel: string | number
  speakerVolume: string | number
  microphone: string
  microphoneLevel: string | number
  microphoneVolume: string | number
  video: string
  /** The computer is shared by several teachers. */
  shareddesktop: boolean
  lang: '' | 'zh_CN' | 'en'
  /** Incremented to make all device lists reload. */
  devicesUpdateTimes: number
  enableUpdater: boolean
  /** Register the screen tools' global shortcuts. */
  enableShortcuts: boolean
  /** Index of the default edition; -1 for none. */
  defaultServer: number
  /** Show students' emoji reactions: 0 off, anything else on. */
  show_emoji: number
  screenshotShortcuts: boolean
  /** Width of exported slide pictures. */
  SlideWForExport?: 640 | 1280
  /** Speed of danmu; 0.095 while absent. */
  SpeedRatio?: number
  /** Classic while absent. */
  DanmuMode?: DanmuStyle
  ShowAnim?: boolean
  problem_show_answer?: boolean
  show_user_profile?: boolean
  /** Milliseconds between two slide messages; 2500 while absent. */
  SlideNavInterval?: number
  /** What students see after class: every slide, or those that were shown. */
  show_presentation?: 'all' | 'film'
  /** 1 when a language was picked and the service does not know it yet. */
  langHasChange?: 0 | 1
}

/**
 * The teacher's settings as the service keeps them. A change is posted with only the keys that change, those
 * of a group inside their group; replies may have a group's keys at the top, too.
 */
export interface UserConfig {
  LectureSlidesConfig?: Pick<NormalSet, 'SlideNavInterval' | 'SlideWForExport'>
  DanmukuConfig?: Pick<NormalSet, 'SpeedRatio' | 'DanmuMode'>
  show_presentation?: 'all' | 'film'
  problem_show_answer?: boolean
  /** False hides the students' names on the class screen. */
  show_user_profile?: boolean
  /** Defaults for joining a meeting; stored separately and read with "type=meeting". */
  joinWithAudio?: boolean
  defaultMute?: boolean
  defaultNoCamera?: boolean
  /** The roll call's, posted together with the lesson's `lessonId`. */
  random_type?: RollcallModel
  rollCallRangeState?: RollcallRange
  show_emoji?: number
  /** 1: the lesson's QR code changes all the time. */
  qrCodeState?: 0 | 1
  ShowAnim?: boolean
}

/** Feature flags of the build. */
export interface FeatureFlags {
  externalLive: boolean
  selectCloneClassroom: boolean
  /** Installed on a classroom computer: shared by its teachers, never updated by itself. */
  prepackaged: boolean
  digitalPen: boolean
  vote: boolean
  blackBoard: boolean
  intelligentPlatform?: boolean
}
