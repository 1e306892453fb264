import type { FromMacAddin } from '../addin-messages'
import type { InstallStatus, ProblemType } from '../constants'
import type { Id } from './id'
import type { Slide } from './presentation'

/** Credentials with which slides are uploaded to the object storage. */
export interface UploadToken {
  token: string
  prefix: string
  url: string
}

/** The add-in on macOS, the presentation open there and its uploads. */
export interface AddinState {
  installStatus: InstallStatus
  /** Versions that this client has installed. */
  installHistory: string[]
  status: number
  localPath: string
  pageSetup: { title?: string; width: number; height: number; count?: number } | null
  token: UploadToken | null
  slides: AddinSlide[]
  /** Slides added or changed since the last upload. */
  operations: { add?: { slides: AddinSlide[] }; update?: { slides: AddinSlide[] } }
  /** A deck or paper upload from the authoring pages. */
  libs: { presPath?: string; [progress: string]: unknown }
  /** A message deferred until the teacher has signed in. */
  next: FromMacAddin | null
}

/** A slide as the presentation program on macOS knows it. */
export interface AddinSlide extends Slide {
  pptSlideId?: Id
  /** Counted from 1. */
  pptSlideIndex?: number
  /** The presentation program has changed it. */
  update?: boolean
}

/** The add-in's window on the screen. */
export interface AddinRect {
  left: number
  top: number
  width: number
  height: number
  [field: string]: unknown
}

/** A slide's problem as the add-in describes it. Its numbers and flags may come as text. */
export interface AddinProblem {
  /** Name of a problem type, such as "MultipleChoice". */
  type: string
  problemType: ProblemType | string
  score?: number | string
  halfscore?: number | string
  halfScore?: number | string
  answer?: string
  bullets?: { label: string }[]
  submit?: unknown
  pollAnonymous?: boolean
  anonymous?: boolean
  orderInsensitive?: boolean | string
  /** JSON text of a list. */
  blanks?: string
  voiceAllowed?: boolean
  hasRemark?: boolean
  remark?: string
}

/** The add-in's local copy of the presentation file that it shows. */
export interface OriginFile {
  lessonId: Id
  presId: Id
  title: string
  /** The number of slides. */
  total: number
  localPath: string
}

/** `url` and `name` are both the object's name, `fileSize` is in KiB, `hash` is of the content. */
export interface UploadedOriginFile extends OriginFile {
  url: string
  name: string
  bucketName: string
  fileSize: number
  hash: string
}
