import type { FromMacAddin } from '../addin-messages'
import type { InstallStatus, LibsUploadStatus, ProblemType } from '../constants'
import type { DeckBackground, DeckEffect } from './collection'
import type { Id } from './id'
import type { Slide } from './presentation'
import type { Box } from './problem'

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
  pageSetup: {
    title?: string
    width: number
    height: number
    count?: number
    /** Of the presentation's file, if it has one. */
    path?: string
    /** Those of its slides that had been exported before the show. */
    pictures?: string[]
  } | null
  token: UploadToken | null
  slides: AddinSlide[]
  /** Slides added or changed since the last upload. */
  operations: { add?: { slides: AddinSlide[] }; update?: { slides: AddinSlide[] } }
  /** A deck or paper upload from the authoring pages. */
  libs: AddinLibs
  /** A message deferred until the teacher has signed in. */
  next: FromMacAddin | null
}

/** A shape as the add-in on macOS describes it: media that a slide plays. */
export interface MacShape {
  pptShapeId: Id
  pptShapeType: number
  url: string
  top: number
  left: number
  width: number
  height: number
  Rotation?: number
  ZOrderPosition?: number
}

/** A slide in the add-in's reports. */
export interface MacSlide {
  /** The presentation program's own id. */
  pptSlideId?: Id
  /** Counted from 1. */
  pptSlideIndex?: number
  /** The exported picture, if there is one already. */
  coverLocalPath?: string
  problem?: AddinProblem
  shapes?: MacShape[]
}

/** The presentation whose show has begun. */
export interface MacPresentation {
  title: string
  width: number
  height: number
  slides: MacSlide[]
}

/** A slide of the presentation that shows on macOS, with the state of its upload. */
export interface AddinSlide extends Omit<Slide, 'problem' | 'shapes' | 'coverLocalPath'>, AddinSlideKey {
  /** Counted from 1. */
  pptSlideIndex?: number
  coverLocalPath?: string | null
  problem?: AddinProblem
  shapes?: MacShape[]
  /** The presentation program has changed it. */
  update?: boolean
}

/** The presentation program's ids are unique only within one presentation. */
export interface AddinSlideKey {
  /** The same for all slides of a presentation, and for no others. */
  deck: string
  pptSlideId: Id
}

/** Gives each slide its place in the list. */
export const numberSlides = (slides: AddinSlide[]): AddinSlide[] =>
  slides.map((slide, index) => ({ ...slide, index, pptSlideIndex: index + 1 }))

/** A shape of a deck or paper, in points. Fields that are not listed pass through. */
export interface LibsShape {
  Top: number
  Left: number
  Width: number
  Height: number
  Line?: { Weight?: number }
  ID?: Id
  Rotation?: number
  ZOrderPosition?: number
  ShapeType?: number | string
  Type?: number | string
  ShapeEffects?: DeckEffect[]
  /** Its exported picture. */
  LocalPath?: string
  id?: string
  /** The picture's public address. */
  URL?: string
}

export interface LibsSlide {
  /** Counted from 1; a paper's slides have `Index` instead. */
  SlideIndex?: number
  Index?: number
  SlideID?: Id
  /** Counted from 1. */
  MasterIndex?: number
  LayoutIndex?: number
  ClickCount?: number
  EffectCount?: number
  Problem?: AddinProblem
  LocalPath?: string
  /** The picture's public address. */
  Cover?: string
  Background?: Partial<DeckBackground> & { LocalPath?: string; localPath?: string }
  Shapes?: LibsShape[]
}

/** A presentation as the add-in takes it apart for the deck library. */
export interface LibsDeck {
  Title?: string
  Width?: number
  Height?: number
  Masters?: { Shapes?: LibsShape[]; Layouts?: { Shapes?: LibsShape[] }[] }[]
  Slides?: LibsSlide[]
  /** How many slides are done. */
  progress?: number
}

export type LibsPaper = Omit<LibsDeck, 'Masters'>

/** The upload of a deck or paper. There is one at a time. */
export interface AddinLibs {
  presPath?: string
  status?: LibsUploadStatus
  failedmsg?: string
  collection?: LibsDeck
  paper?: LibsPaper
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
  bullets?: ({ label: string } & Partial<Box>)[]
  /** Where its button is on the slide. */
  submit?: Box
  from?: number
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
