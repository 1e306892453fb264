/** What the client and the service's embedded page for cloud WPS presentations say to each other. */
import type { WPSStates } from './constants'
import type { Id } from './records/id'
import type { Slide } from './records/presentation'

export type Tags = Record<string, string>

/** Its box is in pixels of the slide as it fits the screen. */
export interface DocumentShape {
  tags?: Tags
  text?: string
  width?: number | string
  height?: number | string
  left?: number | string
  top?: number | string
  /** Of a video or an audio. */
  URL?: string
}

/** `slideId` is the document's own id of the slide. */
export interface ParsedSlide {
  index: number
  slideId: string
  shapes?: DocumentShape[]
  tags?: Tags
}

/** A slide's picture in the object storage. `id` is the service's id of the slide. */
export interface UploadedSlide {
  index?: number
  id?: Id
  cover?: string
  key?: string
}

export interface BaseInfo {
  title: string
  width: number
  height: number
  total: number
  uploadSlides?: UploadedSlide[]
}

export interface DocumentChange {
  /** Any other `Type` than "remove" and "add" only tells that the order may have changed. */
  operations: { Type: string; SlideId: string }[]
  /** All slides after the edit. An added one has a `cover`. */
  WPSSlides: { WPSSlideId: string; slideId?: string; cover?: string }[]
}

/** `id` is the service's id of the slide. */
export interface SvgSlide {
  id: Id
  svg: string
}

/** The messages that keep the lesson's presentation equal to the document. */
export type SlidesMessage =
  | { op: 'parsefirstslides' | 'parseslides' | 'updateslides'; data: ParsedSlide[] }
  | { op: 'uploadfirstslides' | 'uploadslides'; data: UploadedSlide[] }
  | { op: 'changeslides'; data: DocumentChange }

export type PresentationMessage =
  | SlidesMessage
  | { op: 'baseInfo'; data: BaseInfo }
  /** `slideIndex` and `page` count from 1. */
  | { op: 'showpresentation'; data?: { slideIndex?: number } }
  | { op: 'slidechange'; data: { page: number; property?: { clickCount?: number; step?: number } } }
  | { op: 'showfinished' | 'end' }

/** Sent with `from` "wpsControl". */
export type WpsPageMessage =
  | { type: 'wpsStatus'; op: WPSStates }
  | { type: 'fileSelector'; op?: string; data?: { visibleFileSelector?: boolean } }
  | ({ type: 'presentation' } & PresentationMessage)
  | { type: 'action'; op: 'closed' | 'illegaldoc' }

/** Sent with `from` "desktop" and `type` "action". */
export type ToDocumentPage =
  | { op: 'next' | 'prev' | 'tryshowpresentation' | 'endshow'; msg: string }
  /** Here `slideIndex` counts from 0. */
  | { op: 'navtoslide'; data: { slideIndex: number }; msg: string }
  | { op: 'showfileselector'; data: null; msg: string }
  | { op: 'uploadfirstslides' | 'uploadslides'; slides: Slide[] }
  | { op: 'presentationready' }
