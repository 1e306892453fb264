/**
 * The enumerations, class names and fixed numbers that pages, the main process and the stand-in service
 * share. Numbers marked "wire" are the service's own: they arrive in replies and socket messages and go
 * back unchanged.
 */
import { deployment } from './deployment'
import type { VideoPreset } from './records/live'

type ValueOf<T> = T[keyof T]

// ── Editions and links ──────────────────────────────────────────────────────────────────────────────────

/** Platform ids of the editions (wire), the same numbers as the `index` of the server list. */
export const EnvNameCodes = { LUMORA: 0, PELLOW: 4, DRAVIK: 5, OSTRAND: 6, NIMBO: 17 } as const
export type EnvNameCodes = ValueOf<typeof EnvNameCodes>

/** Key of an edition's display name in the dictionaries' group `common`; an id that is missing here is "lmr". */
export const PlatformKeyById: Readonly<Record<number, string>> = {
  0: 'lmr',
  4: 'pellow',
  5: 'dravik',
  6: 'ostrand',
  7: 'zephra',
  9: 'lmr',
  14: 'tw',
  15: 'lmr',
  16: 'lmr',
  17: 'nimbo',
}

/** An invite or reservation code is appended to the base of its edition. */
export const ShortLinkBaseById: Readonly<Record<number, string>> = Object.fromEntries(
  Object.entries(deployment.shortLinkPaths).map(([id, path]) => [id, deployment.shortLinkHost + path]),
)

// ── Users and lessons ───────────────────────────────────────────────────────────────────────────────────

/** A user's role in a lesson or classroom (wire). */
export const Roles = { TEACHER: 1, COLLABORATOR: 2, STUDENT: 5, AUDITORS: 6 } as const
export type Roles = ValueOf<typeof Roles>

export const teaches = (role: Roles | undefined): boolean =>
  role === Roles.TEACHER || role === Roles.COLLABORATOR

/**
 * What a teacher chooses when a slide show begins on a shared computer: another account, this one, the show
 * without the client, or no show.
 */
export const SharedDesktopChoice = { SWITCH: 0, CONFIRM: 1, WITHOUT: 2, CLOSE: 3 } as const
export type SharedDesktopChoice = ValueOf<typeof SharedDesktopChoice>

/** Kind of lesson (wire). */
export const LessonType = {
  'ON-CAMPUS': 1,
  INTERACTIVE: 2,
  LIVE: 3,
  PUSH_URL_LIVE: 4,
  RECORDING: 5,
} as const
export type LessonType = ValueOf<typeof LessonType>

/** A lesson's `reservationType` (wire): MEETING was scheduled together with a Tencent Meeting. */
export const ReservationType = { NONE: 0, NOMEETING: 1, MEETING: 2 } as const
export type ReservationType = ValueOf<typeof ReservationType>

/** Tabs of the member panel: students with and without a check-in. */
export const TabType = { CheckIn: 1, UnCheckIn: 2 } as const
export type TabType = ValueOf<typeof TabType>

export const LectureAssistantState = { CLOSED: 0, OPEN: 1, HIDDEN: 2 } as const
export type LectureAssistantState = ValueOf<typeof LectureAssistantState>

/** Seconds between two fetches of the lesson's dynamic invitation code. */
export const qrCodeCountDown = 8

export const LessonAllStatus = {
  init: 0,
  waiting: 1,
  canStartLesson: 2,
  lessoning: 3,
  exit: 4,
  qr: 5,
} as const
export type LessonAllStatus = ValueOf<typeof LessonAllStatus>

/** Class name of the lesson view in each `LessonAllStatus`. */
export const LessonStatus: Readonly<Record<LessonAllStatus, string>> = {
  0: 'lesson-init',
  1: 'lesson-waiting',
  2: 'lesson-qr',
  3: 'lessoning',
  4: 'lesson-quit',
  5: 'lesson-qr',
}

// ── The presentation add-in ─────────────────────────────────────────────────────────────────────────────

export const AddinStatusMap = { NO: 0, STARTING: 1, INIT: 2, QR: 3, SCREENING: 4, QUIT: 5 } as const
export type AddinStatusMap = ValueOf<typeof AddinStatusMap>

/** Class name for each `AddinStatusMap`. */
export const AddinStatus: Readonly<Record<AddinStatusMap, string>> = {
  0: 'noaddin',
  1: 'starting',
  2: 'addin-init',
  3: 'addin-qr',
  4: 'addin-screening',
  5: 'addin-quit',
}

export const InstallStatus = { UNINSTALL: -1, INSALL: 1, REJECT: 2 } as const
export type InstallStatus = ValueOf<typeof InstallStatus>

// ── Presentations and uploads ───────────────────────────────────────────────────────────────────────────

/** Upload state of a slide. HASIMAGE: a PDF page is rendered and waiting for upload. */
export const SlideStatus = { INIT: 0, PARSED: 1, UPLOADED: 2, UPDATEPRESENTATION: 3, HASIMAGE: 4 } as const
export type SlideStatus = ValueOf<typeof SlideStatus>

export const QRCodeSize = { HIDDEN: 0, SMALL: 1, BIG: 2 } as const
export type QRCodeSize = ValueOf<typeof QRCodeSize>

/** A cloud WPS deck of at most this many slides lets the lesson start before its slides are parsed. */
export const wpsQuickStartSlideCount = 30

/** Progress of a deck or paper upload from the add-in. */
export const LibsUploadStatus = {
  UNKNOWN: -1,
  ERROR: 0,
  INIT: 1,
  PREPARING: 2,
  PARSING: 3,
  PARSINGCOMPLETE: 4,
  STARTUPLOAD: 5,
  UPLOADEDSUCCESS: 6,
  END: 7,
  CANCEL: 8,
} as const
export type LibsUploadStatus = ValueOf<typeof LibsUploadStatus>

/** What such an upload holds. */
export const LibsType = { COLLECTION: 'collection', PAPER: 'paper' } as const
export type LibsType = ValueOf<typeof LibsType>

/** The background upload of the presentation's source file. */
export const OriginFileUploadState = { UNKNOWN: -1, INIT: 0, START: 1, UPLOADING: 2, DONE: 3 } as const
export type OriginFileUploadState = ValueOf<typeof OriginFileUploadState>

/** Kind of a course media file that is put on a slide. */
export const FileType = { VIDEO: 1, AUDIO: 2 } as const
export type FileType = ValueOf<typeof FileType>

export const WPSStates = {
  WELCOME: -1,
  READY: 0,
  LOGIN: 1,
  FILESELECTOR: 2,
  FILEOPENED: 3,
  SCREENING: 4,
  EXITFULLSCREEN: 5,
} as const
export type WPSStates = ValueOf<typeof WPSStates>

/** Class name for each `WPSStates`. */
export const WPSStatesClass: Readonly<Record<WPSStates, string>> = {
  [-1]: 'wps-welcome',
  0: 'wps-ready',
  1: 'wps-login',
  2: 'wps-selector',
  3: 'wps-file-opened',
  4: 'wps-screening',
  5: 'wps-exit',
}

// ── Scenes of the lesson page ───────────────────────────────────────────────────────────────────────────

/** What the lesson page shows in front of the slides. */
export const sceneStatusMap = {
  DEFAULT: 0,
  ADDINSCREENING: 1,
  PDFSCREENING: 2,
  QR: 3,
  MENU: 4,
  POSTLIST: 5,
  POSTDETAIL: 6,
  ROLLCALL: 7,
  UNLOCKPROBLEM: 8,
  SUBJECTIVELIST: 9,
  SUBJECTIVEDETAIL: 10,
  OBJECTIVEDETAIL: 11,
  QUIZRESULT: 12,
  DANMU: 13,
  PDFQUIT: 14,
  WORDCLOUD: 15,
  DANMUWORDCLOUD: 16,
  POSTWORDCLOUD: 17,
  THUMBNAIL: 18,
  PAPERLIST: 19,
  UNLOCKPROBLEMFROMMOUSE: 20,
  COLLECTIONSCREENING: 21,
  COLLECTIONQUIT: 22,
  ANALYSISSCREEN: 23,
  BOARD: 24,
  ANSWER: 25,
} as const
export type sceneStatusMap = ValueOf<typeof sceneStatusMap>

/** Class name for the scenes that have one. */
export const sceneStatus: Readonly<Partial<Record<sceneStatusMap, string>>> = {
  0: 'page-default',
  1: 'page-addin-screening',
  2: 'page-pdf-screening',
  3: 'page-qr',
  4: 'page-menu',
  5: 'page-post-list',
  6: 'page-post-detail',
  7: 'page-rollcall',
  8: 'page-unlockproblem',
  9: 'page-subjective-list',
  10: 'page-subjective-detail',
  11: 'page-objective-detail',
  12: 'page-quiz-result',
  13: 'page-danmu-list',
  14: 'page-pdf-quit',
}

// ── Tools of the lesson page ────────────────────────────────────────────────────────────────────────────

/** Problem type (wire). An anonymous poll has the number of a poll. */
export const ProblemType = {
  MultipleChoice: 1,
  MultipleChoiceMA: 2,
  Polling: 3,
  AnonymousPolling: 3,
  FillBlank: 4,
  ShortAnswer: 5,
} as const
export type ProblemType = ValueOf<typeof ProblemType>

export const danmuwndStates = { CLOSED: 0, OPENED: 1, MINIMIZED: 2 } as const
export type danmuwndStates = ValueOf<typeof danmuwndStates>

/** Which gestures the hint bar for presenter remotes explains. */
export const presenterTipStates = { NOLONGTAP: 0, SHOWALL: 1, ONLYCLICK: 2, ONLYBACK: 3 } as const
export type presenterTipStates = ValueOf<typeof presenterTipStates>

export const LaserToolTypes = { SPOTLIGHT: 'spotlight', LASER: 'laser', MAGNIFIER: 'magnifier' } as const
export type LaserToolTypes = ValueOf<typeof LaserToolTypes>

/** State of the selection in a screenshot window. */
export const ScreenShotState = { UNKNOWN: -1, INIT: 0, START: 1, MOVING: 2, END: 3, DISABLE: 4 } as const
export type ScreenShotState = ValueOf<typeof ScreenShotState>

export const RollcallModel = { NORMAL: 1, THREEDIMENSIONS: 2, FLIP: 3 } as const
export type RollcallModel = ValueOf<typeof RollcallModel>

/** Not started in this opening, shuffling until the service's pick arrives, showing a pick. */
export const RollcallStatus = { init: 0, rolling: 1, end: 2 } as const
export type RollcallStatus = ValueOf<typeof RollcallStatus>

/** Whom the roll call draws from. */
export const RollcallRange = { SIGNIN: 0, ALLSTUDENTS: 1 } as const
export type RollcallRange = ValueOf<typeof RollcallRange>

/** How many cards the three-dimensional roll call shows. */
export const RollcallCardRange = { min: 54, max: 130 } as const

// ── Meetings ────────────────────────────────────────────────────────────────────────────────────────────

/** Layout of the video meeting; JIUGONGGE is the grid. */
export const MeetingMode = { DEFAULT: 0, JIUGONGGE: 1, SPEAKER: 2, FLOATING: 3, ACTIVE: 4 } as const
export type MeetingMode = ValueOf<typeof MeetingMode>

/** The lesson's interactive meeting as this client takes part in it. */
export const InteractiveStatus = { DEFAULT: 0, START: 1, HONGUP: 2, END: 3 } as const
export type InteractiveStatus = ValueOf<typeof InteractiveStatus>

export const ShareType = { DISPLAY: 1, WINDOW: 2 } as const
export type ShareType = ValueOf<typeof ShareType>

// ── Live broadcast ──────────────────────────────────────────────────────────────────────────────────────

export const LiveStatus = {
  INIT: -2,
  UNKNOWN: -1,
  OPEN: 0,
  WAITINGLIVESTART: 1,
  LIVING: 2,
  WAITINGLIVESTOP: 3,
  LIVESTOP: 4,
  CLOSED: 5,
} as const
export type LiveStatus = ValueOf<typeof LiveStatus>

export const LiveMediaType = { VIDEO: 'video', AUDIO: 'audio' } as const
export type LiveMediaType = ValueOf<typeof LiveMediaType>

/** The teacher's camera over the shared content, or a layout of the teacher's own. */
export const LiveCanvasLayout = { USER_OVERLAY: 'layout1', CUSTOM: 'layout2' } as const
export type LiveCanvasLayout = ValueOf<typeof LiveCanvasLayout>

/** Shape of the floating camera window. */
export const LiveAvatarLayout = { NORMAL: 'rect', ROUND: 'round', TRANSPARENT: 'transparent' } as const
export type LiveAvatarLayout = ValueOf<typeof LiveAvatarLayout>

/** Tabs of the live settings. The first three are also the names of their panels. */
export const LiveSettingTab = {
  PRESET: 'Preset',
  CAMERA: 'Camera',
  AUDIO: 'Audio',
  VIRTUALBACKGROUND: 'VirtualBackground',
} as const
export type LiveSettingTab = ValueOf<typeof LiveSettingTab>

/** Kind of an element on the live canvas. */
export const ShapeTypes = { IMAGE: 'image', SHAPE: 'shape' } as const
export type ShapeTypes = ValueOf<typeof ShapeTypes>

/** Where an element of the live canvas gets its picture from. */
export const VideoShapeType = { CAMERA: 'video', SCREEN: 'screen', IMAGE: 'image' } as const
export type VideoShapeType = ValueOf<typeof VideoShapeType>

/** What the teacher may do with an element of the live canvas. */
export const CanvasLimit = { NONE: 0, NOTOPERATE: 1, NOTMOVE: 2 } as const
export type CanvasLimit = ValueOf<typeof CanvasLimit>

export const LiveBackgroundType = { COLOR: 'color', IMAGE: 'image' } as const
export type LiveBackgroundType = ValueOf<typeof LiveBackgroundType>

export const LiveBackgroundColors = ['#202022', '#092C72', '#711F83', '#8B0000', '#EEEEEE'] as const

export const LiveBackgroundImages = {
  IMAGE1: deployment.livePictures.background1,
  IMAGE2: deployment.livePictures.background2,
} as const

/** Placeholders for the camera: with neither camera nor screen on, and with only the microphone. */
export const LivePlaceholderImages = {
  EMPTY: deployment.livePictures.nothingOn,
  ONLY_MICROPHONE: deployment.livePictures.onlyMicrophone,
} as const

/** Width against which the view of the live canvas is scaled. */
export const liveViewportWidth = 1920
export const liveCanvasWidth = 1920
export const liveCanvasHeight = 1080

/** The live engine's application when the caller names none. */
export const liveEngineAppId = deployment.liveEngineAppId

export const QualityType = {
  UNKNOWN: 'unknown',
  GOOD: 'good',
  BAD: 'bad',
  UNAVAILABLE: 'unavailable',
} as const
export type QualityType = ValueOf<typeof QualityType>

export const NetworkScore = { UNKNOWN: -1, GOOD: 100, BAD: 50, VERYBAD: 10, UNAVAILABLE: 0 } as const
export type NetworkScore = ValueOf<typeof NetworkScore>

/** Push presets of the live broadcast, their bit rates in the live engine's own units. */
export const VideoDefinition = {
  Smooth: {
    code: 'Smooth',
    name: '流畅',
    definition: '540P',
    dimensions: { width: 960, height: 540 },
    framerate: 15,
    min_bitrate: 500,
    bitrate: 1000,
    useHardwareEncoder: true,
  },
  HD: {
    code: 'HD',
    name: '高清',
    definition: '720P',
    dimensions: { width: 1280, height: 720 },
    framerate: 15,
    min_bitrate: 1000,
    bitrate: 2000,
    useHardwareEncoder: true,
  },
  UltraHD: {
    code: 'UltraHD',
    name: '超清',
    definition: '1080P',
    dimensions: { width: 1920, height: 1080 },
    framerate: 15,
    min_bitrate: 1500,
    bitrate: 3000,
    useHardwareEncoder: true,
  },
} as const satisfies Record<string, VideoPreset>

// ── Digital pens ────────────────────────────────────────────────────────────────────────────────────────

export const PenStates = {
  UNKNOW: 0,
  CONNECT: 1,
  PENDOWN: 2,
  PENWRITE: 3,
  PENUP: 4,
  DISCONNECT: 5,
} as const
export type PenStates = ValueOf<typeof PenStates>

/** One page of dot-matrix paper in drawing units, and two pages side by side. */
export const PaperSize = { width: 1120, height: 1584 } as const
export const PaperRatio = PaperSize.width / PaperSize.height
export const SpreadPaperSize = { width: 2 * PaperSize.width, height: PaperSize.height } as const
export const SpreadPaperRatio = SpreadPaperSize.width / SpreadPaperSize.height

// ── Updates ─────────────────────────────────────────────────────────────────────────────────────────────

export const UpdaterStatus = {
  NOAVAILABLE: -2,
  ERROR: -1,
  CHECKING: 0,
  AVAILABLE: 1,
  DOWNLOAD: 2,
  DOWNLOADED: 3,
} as const
export type UpdaterStatus = ValueOf<typeof UpdaterStatus>

// ── Usage tracking ──────────────────────────────────────────────────────────────────────────────────────

export const TrackEvent = { PV: 'page_view', CLICK: 'click_button', APPSTART: 'app_start' } as const
export type TrackEvent = ValueOf<typeof TrackEvent>

/** The add-in's actions as usage reports name them. */
export const AddinActionName = {
  SHOW_PRESENTATION: '开启放映',
  CONTINUE_PRESENTATION: '继续放映',
  UPLOAD_COLLECTION: '上传课件试卷',
} as const
export type AddinActionName = ValueOf<typeof AddinActionName>

// ── Topics and commands of the event bus ────────────────────────────────────────────────────────────────

/** An object whose values equal its keys. */
const named = <Name extends string>(...names: Name[]) =>
  Object.freeze(Object.fromEntries(names.map(name => [name, name]))) as { readonly [N in Name]: N }

export const BusTopic = named(
  'LOGIN',
  'DIGITAL_PEN',
  'DIGITAL_PEN_TOOL',
  'DIGITAL_PEN_PROBLEM',
  'TXMEET_RECORDER',
  'LIVE_SETTING',
  'UPLOAD',
  'SCREENSHOT',
  'LESSON',
  'DIGITAL_PEN_EXAM',
  'UPDATE_DIGITAL_STATUS',
  'ROLLCALL',
  'SHOUTI',
  'AI_ASSISTANT',
  'LECTURE_ASSISTANT',
)

/** Topics between the lesson and the base station of the answer devices. */
export const VoteTopic = named('VOTE_PRESENTATION', 'VOTE_RUSH')

export const LessonBusCommand = named(
  'SHOW_MAIN_WIN',
  'UPDATE_TOUCHS_RECT',
  'LECTURE_ASSISTANT_AGENT_CONFIG',
  'ROUTER_CHANGE',
  'SWITCH_MICROPHONE',
  'ASSISTANT_SWITCH_MICROPHONE',
  'ASSISTANT_SPEECH_CTRL_COMMAND',
  'ASSISTANT_UPDATE_LESSON_SUMMARY',
  'WAKE_UP_LECTURE_ASSISTANT_AGAIN',
  'SET_MY_AGENTS',
  'STOP_SPEECH_TASK',
  'ROLL_CALL_READY',
  'OPEN_LECTURE_ASSISTANT_BY_TOOLBAR',
  'ACTIVATE_LECTURE_ASSISTANT_LOGO',
  'PUBLISH_INSTRUCTION_TASK',
  'END_INSTRUCTION_TASK',
  'UPDATE_STUDENT_RECORD',
)

export const TxmeetRecorderCommand = {
  UNKNOWN: -1,
  REQUESTSTART: 'RequestStart',
  START: 'Start',
  REQUESTEND: 'RequestEnd',
  END: 'End',
  RECOVERY: 'Recovery',
  RESERVATIONSTART: 'ReservationStart',
  ERROR: 'ERROR',
} as const
