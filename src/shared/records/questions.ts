import type { ProblemType } from '../constants'
import type { CoursewareParseStatus } from '../service-constants'

// ── The slides, as the presentation add-in reports them ─────────────────────────────────────────────────

export interface CoursewareSlides {
  Title?: string
  /** In the unit of the shapes' positions. */
  Width?: number
  Height?: number
  Slides?: CoursewareSlide[]
}

export interface CoursewareSlide {
  /** On macOS only, where slides come one by one. Counted from 1. */
  SlideIndex?: number
  SlideID?: number
  /** The speaker notes. */
  note?: string
  Shapes?: CoursewareShape[]
  /** Present if the slide holds a question: the shapes of its options, and those of its text. */
  Problem?: { Bullets?: { Contents?: CoursewareShape[] }[] }
  ProblemBodys?: CoursewareShape[]
}

export interface CoursewareShape {
  ID: number
  Type?: unknown
  ShapeType?: unknown
  Top: number
  Left: number
  Width: number
  Height: number
  FontSize: number
  /** "ppPlaceholderTitle" and "ppPlaceholderCenterTitle" are titles. */
  PlaceholderFormat?: { Type?: string }
  /** The add-in takes the shape for the slide's title. */
  title?: unknown
  Paragraphs?: { IndentLevel?: number; Bound?: unknown; Lines?: { Texts?: TextRun[] }[] }[]
}

export interface TextRun {
  Text: string
  Font?: { Bold?: boolean; RGB?: number; Subscript?: boolean; Superscript?: boolean }
}

/** How far the add-in has got. */
export interface CoursewareProgress {
  state?: CoursewareParseStatus
  /** Why it failed. */
  msg?: string
  scountprocessed?: number
  scounttotal?: number
}

// ── The service's questions ─────────────────────────────────────────────────────────────────────────────

/** Why the service refuses to make questions. */
export const questionRefusal = {
  /** No phone number is bound to the account. */
  unboundPhone: 20018,
  /** Another task of the same user is not over yet. */
  otherTaskRuns: 20012,
  tooLittleText: 500002,
} as const

/** One question, or the refusal of a group. */
export interface ServiceQuestion {
  /** May hold markup. A blank is marked "#Blank:1#". */
  Title?: string
  ProblemType?: ProblemType
  /** Values may hold markup. */
  Options?: { key: string; value: string }[]
  /** The keys of the right options. */
  Answer?: string | string[]
  Blanks?: { Answers: string[] }[]
  /** The page after which the question belongs. */
  Page?: number | string
  /** Counted from 0. The questions of a group are alternatives for one part of the presentation. */
  Group?: number
  /** The teacher's rating, if the service has one. */
  Feedback?: boolean | null
  isReject?: boolean
  msg?: string
  msg_en?: string
}

// ── Insertion ───────────────────────────────────────────────────────────────────────────────────────────

/** A question for the add-in, which puts it after the page `Index`. */
export interface InsertedQuestion {
  /** The same for all alternatives of a group. */
  ID: number
  Title: string
  Score?: number
  ProblemType: ProblemType
  Index: number
  Group: number
  Options?: { key: string; value: string }[]
  Answer?: string | string[]
  Blanks?: { Answers: string[]; Score: number; CaseSensitive: boolean; FuzzyMatch: boolean }[]
}

/** How far the add-in on macOS has got with inserting questions. */
export interface InsertionReport {
  /** Not 0 after a failure. */
  code?: number
  opid?: string | number
  done?: number
  total?: number
  failedmsg?: string
}
