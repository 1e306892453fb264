import type { Roles } from '../constants'
import type { Id } from './id'

/** A director's scheme: the script of a produced lesson. Positions and sizes are on a canvas 1920 units wide. */
export interface DirectorProgram {
  liveCasterId: number
  title: string
  /** 0 for none, as with the other ids here. */
  templateId?: number
  classroomId: number
  classroomName: string
  courseId: number
  courseName: string
  cover?: string
  slides: DirectorSlide[]
}

/** An entry of the scheme list. */
export type ProgramSummary = Pick<
  DirectorProgram,
  'liveCasterId' | 'title' | 'cover' | 'courseName' | 'classroomName'
>

/** An entry of the template list. */
export type TemplateSummary = Pick<DirectorTemplate, 'templateId' | 'title' | 'cover'>

export interface DirectorTemplate {
  templateId: number
  title: string
  introduction?: string
  width: number
  height: number
  cover?: string
  slides: DirectorSlide[]
}

export interface DirectorSlide {
  /** Given by the service; a template's slides have none. */
  id?: Id
  /** Position in the scheme, from 1. */
  index: number
  title: string
  /** The template's layout it came from. */
  slideTemplateId?: number
  preview?: string
  /** In paint order. */
  shapes: DirectorShape[]
  background?: DirectorBackground
}

export interface DirectorBackground {
  type: 'image' | 'solid'
  image?: string
  color?: string
  /** "repeat", or a CSS background size. */
  imageSize?: string
}

export interface DirectorShape {
  /** Unique within its slide. */
  id: string
  type: 'text' | 'image' | 'shape' | 'businessCard'
  left: number
  top: number
  width: number
  height: number
  fill?: string
  outline?: { width: number; color: string; style: string }
  /** Corner radii from the top left, clockwise. */
  radius?: [number, number, number, number]
  rotate?: number
  lock?: boolean
  defaultColor?: string
  defaultFontName?: string
  /** Texts: HTML of the rich-text editor. */
  content?: string
  lineHeight?: number
  /** Pictures. */
  src?: string
  /** Frames for a participant's camera or the shared screen; a plain box has none. */
  use?: 'user' | 'share'
  text?: {
    content: string
    defaultFontName?: string
    defaultColor?: string
    align?: 'top' | 'middle' | 'bottom'
  }
  tags?: FrameBinding | null
  /** Id of the card panel a frame or caption belongs to; on a panel, its frame's. */
  association?: string
  /** Makes the box a card panel: which caption shows what. */
  fields?: { field: keyof BusinessCard; shapeId: string; language: 'zh' | 'en'; done: boolean }[]
  border?: { left?: string; top?: string; right?: string; bottom?: string }
}

/** Whom or what a frame shows. */
export interface FrameBinding {
  type: 'share' | 'user'
  uid?: Id
  avatar?: string
  /** Previewed from the members panel. */
  preview?: boolean
  /** The current speaker, filled in while a lesson runs. */
  activeUid?: Id
}

/** A guest's business card in one language. */
export interface BusinessCard {
  identity?: Id
  language?: 'zh' | 'en'
  name: string
  university?: string
  department?: string
  professional?: string
  introduction?: string
  avatar?: string
}

/** A guest's cards in both languages. */
export interface BusinessCardPair {
  identityId: Id
  zh: BusinessCard
  en: BusinessCard
}

export interface DirectorMember {
  identityId: Id
  name: string
  avatar?: string
  role?: Roles
  /** A `MemberFlag`: plain member, the current user, a guest. */
  flag?: number
  schoolNumber?: string
  /** A `PreviewStatus`, on the member who is being previewed in the editor. */
  previewStatus?: number
}

export interface DirectorSetting {
  /** 1 live, 0 record only. */
  mode: number
  /** The missing "n" is in the stored name. */
  hasExteralDisplay: boolean
  enableExternalDisplay: boolean
  /** Folder of the recordings; the desktop while empty. */
  location: string
  /** The last one to change. */
  transcoding: Transcoding | null
  /** Of all recordings that are not done, also those that still run, and of those done since the last one began. */
  transcodings: Transcoding[]
}

export interface Transcoding {
  /** A `TranscodingStatus`: 0 still being recorded, 1 running, 2 done, 3 failed. */
  status: number
  path: string
  /** The recording, when it failed. */
  originFilePath?: string
  /** Why it failed. */
  isDiskFull?: boolean
  /** The end of the recording is still in memory only. */
  isUnsaved?: boolean
}

/** Whether the disk takes a running recording: `low` while there is hardly room for it and its MP4 copy. */
export type RecordDisk = 'ok' | 'low' | 'blocked'

/** What has become of a recording that was ended. What is not saved waits in memory for another try. */
export type RecordingOutcome = 'saved' | 'not saved' | 'nothing recorded'

/** How the text at the cursor of the rich-text editor is formatted. */
export interface RichtextAttrs {
  bold: boolean
  em: boolean
  underline: boolean
  strikethrough: boolean
  superscript: boolean
  subscript: boolean
  code: boolean
  color: string
  backcolor: string
  fontsize: string
  fontname: string
  link: string
  align: string
  bulletList: boolean
  orderedList: boolean
  blockquote: boolean
}
