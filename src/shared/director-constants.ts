/** The fixed values of the director's pages and of its recorder in the main process. */

/** The width of a slide in canvas units. */
export const VIEWPORT_SIZE = 1920

export const ShapeType = {
  TEXT: 'text',
  IMAGE: 'image',
  SHAPE: 'shape',
  BUSINESSCARD: 'businessCard',
} as const
export type ShapeType = (typeof ShapeType)[keyof typeof ShapeType]

/** What a frame is for, and what it is bound to. */
export const USE = { SCREENSHARE: 'share', USER: 'user' } as const
export type USE = (typeof USE)[keyof typeof USE]

/** Compared with the upper-cased `key` of a key event. */
export const DirectorKeys = {
  C: 'C',
  X: 'X',
  Z: 'Z',
  Y: 'Y',
  DELETE: 'DELETE',
  UP: 'ARROWUP',
  DOWN: 'ARROWDOWN',
  LEFT: 'ARROWLEFT',
  RIGHT: 'ARROWRIGHT',
  ENTER: 'ENTER',
  BACKSPACE: 'BACKSPACE',
  ESC: 'ESCAPE',
} as const

/** The editor's side panel. `TEXT` has none of its own and shows the members. */
export const ToolbarPanel = { CLASSROOM: 'classroom', BUSINESSCARD: 'businessCard', TEXT: 'text' } as const
export type ToolbarPanel = (typeof ToolbarPanel)[keyof typeof ToolbarPanel]

/** The texts of unbound frames. They are stored in the scheme, so they are not translated. */
export const DragTips = {
  USERDRAGTIPS: '本窗口未指定嘉宾，导播时将展示正在发言的嘉宾，若需指定请从右侧拖拽。',
  SCREENRDRAGTIPS: '将任意窗口从右侧列表重拖拽过来，即可在导播时展示相应画面。',
} as const

/** The state of a member's preview in a frame. */
export const PreviewStatus = { INIT: -1, CANCEL: 0, PREVIEW: 1, APPLY: 2 } as const
export type PreviewStatus = (typeof PreviewStatus)[keyof typeof PreviewStatus]

/** What a caption shows while it holds no value of a business card. */
export const CardFieldLabels = {
  zh: { name: '姓名', university: '学校', department: '院系', professional: '职称', introduction: '介绍' },
  en: {
    name: 'name',
    university: 'university',
    department: 'faculties',
    professional: 'title',
    introduction: 'introduction',
  },
} as const

export const RecordStatus = { UNKNOWN: -1, OPEN: 1, STOP: 2, PAUSE: 3, RESUME: 4 } as const
export type RecordStatus = (typeof RecordStatus)[keyof typeof RecordStatus]

/** Whether the lesson window is pushed over RTMP or recorded to a local file. */
export const RecordMode = { LIVE: 1, RECORD: 0 } as const
export type RecordMode = (typeof RecordMode)[keyof typeof RecordMode]

export const TranscodingStatus = { NONE: 0, TRANSCODING: 1, SUCCEEDED: 2, FAIL: 3 } as const
export type TranscodingStatus = (typeof TranscodingStatus)[keyof typeof TranscodingStatus]

/** A member's relation to a scheme. */
export const MemberFlag = { NONE: 0, SELF: 1, GUEST: 2 } as const
export type MemberFlag = (typeof MemberFlag)[keyof typeof MemberFlag]

export const DirectorBusTopic = {
  RICH_TEXT_COMMAND: 'RICH_TEXT_COMMAND',
  OPEN_CHART_DATA_EDITOR: 'OPEN_CHART_DATA_EDITOR',
  OPEN_LATEX_EDITOR: 'OPEN_LATEX_EDITOR',
  RECORD_TRANSCODING: 'RECORD_TRANSCODING',
  FACE_DETECTION: 'FACE_DETECTION',
} as const

/** `value` is the font family. Windows and macOS each have their own "宋体". */
export const DirectorFonts = [
  { label: 'Arial', value: 'Arial' },
  { label: '微软雅黑', value: 'Microsoft Yahei' },
  { label: '宋体', value: 'SimSun' },
  { label: '黑体', value: 'SimHei' },
  { label: '楷体', value: 'KaiTi' },
  { label: '新宋体', value: 'NSimSun' },
  { label: '仿宋', value: 'FangSong' },
  { label: '苹方', value: 'PingFang SC' },
  { label: '冬青黑体', value: 'Hiragino Sans GB' },
  { label: '宋体', value: 'Songti SC' },
  { label: '行楷', value: 'Xingkai SC' },
  { label: '圆体', value: 'Yuanti SC' },
  { label: '幼圆', value: 'YouYuan' },
  { label: '隶书', value: 'LiSu' },
] as const
