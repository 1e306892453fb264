import type { SlideStatus } from '../constants'
import type { Id } from './id'
import type { SlideProblem } from './problem'

/** What a slide shows besides its picture: a picture per build step, or media. */
export type SlideShape =
  | { SlideID: Id; key: string; cover: string; step: number }
  | {
      PPTShapeId: Id
      PPTShapeType: number
      URL: string
      Top: number
      Left: number
      Width: number
      Height: number
      ZOrderPosition: number
      Rotation: number
    }

export interface Slide {
  /** The service's id; empty until the presentation is created there. */
  id?: Id
  /** The source's own id before that, the same as `id` afterwards. */
  slideId?: Id
  index?: number
  /** The PDF page it was rendered from. */
  oIndex?: number
  /** Name of its picture in the object storage; empty until uploaded. */
  key?: string
  cover?: string
  thumbnail?: string
  coverLocalPath?: string
  shapes?: SlideShape[]
  status?: SlideStatus
  clickCount?: number
  step?: number
  problem?: SlideProblem
  note?: string
  WPSSlideId?: string
  /** Of a cloud document's slide. */
  text?: string
  tags?: Record<string, unknown>
  /** 1 if the student has marked it as unclear, as a favourite. */
  question?: 0 | 1
  store?: 0 | 1
}

/** A problem has the id of its slide, which records made before the upload do not hold yet. */
export const problemIdOf = (slide?: Slide | null): Id | undefined =>
  slide?.problem && (slide.problem.problemId || slide.id || slide.slideId)

export interface Presentation {
  /** Absent until it is created on the service. */
  id?: Id
  /** The same, as some sources name it. */
  presentationId?: Id
  title?: string
  width?: number
  height?: number
  version?: string
  slides: Slide[]
  /** "wps" when the add-in runs in WPS Office. */
  client?: string
}

/** Presentations open in the presentation program, as the add-in reports them. */
export interface OpenPresentations {
  currPath: string
  list: OpenFile[]
}

interface OpenFile {
  name: string
  path: string
  openTime: number
  from?: string
}

/** `closed` is the path of a file that leaves the list before `opened` enters it. */
export interface OpenPresentationsChange {
  currPath?: string
  opened?: OpenFile
  closed?: string
}

/** The `PPTShapeType` of a video or an audio. */
export const mediaShapeType = 16
