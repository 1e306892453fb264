import type { Id } from '../records/id'
import type { Presentation, Slide } from '../records/presentation'

/** A slide as it is sent. `cover` is its picture's storage key, empty while it has none. */
export interface SlideContent extends Pick<Slide, 'problem' | 'shapes'> {
  cover: string
}

export type SlideOperation =
  | { op: 'delete'; data: Id[] }
  /** `prevId` 0 inserts at the start. */
  | { op: 'add'; prevId: Id; data: SlideContent[] }
  /** Every slide id, in the new order. */
  | { op: 'sequence'; data: Id[] }

/** A student's mark on a slide or a board. */
export interface TagRecord {
  /** 0 unclear, 1 favourite. */
  type: 0 | 1
  /** 0 sets the mark, 1 clears it. */
  action: 0 | 1
  objId: Id
  /** 0 slide, 1 board. */
  objType: 0 | 1
  presentationId?: Id
}

/** The ids that the student has marked. "File sharing" means boards. */
export interface LessonTags {
  doubtSlideList: Id[]
  collectSlideList: Id[]
  doubtFileSharingList: Id[]
  collectFileSharingList: Id[]
}

export interface Endpoints {
  'POST /api/v3/lesson/presentation/new': {
    request: { title: string; width: number; height: number; version: '5.0'; slides: SlideContent[] }
    /** One text for each slide; its id comes before the first colon. */
    reply: { id: Id; slides: string[] }
  }
  'POST /api/v3/lesson/presentation/update-slides': {
    request: { presentationId: Id; slides: (SlideContent & { id: Id })[] }
  }
  'POST /api/v3/lesson/presentation/change': {
    request: { presentationId: Id; operations: SlideOperation[] }
    /** One entry for each operation. That of an "add" lists the new ids. */
    reply: { prevId?: Id; data?: Id[] }[]
  }
  /** Here a slide's `cover` is an address, and its `index` counts from 1. */
  'GET /api/v3/lesson/presentation/fetch': { request: { presentation_id: Id }; reply: Presentation }

  'POST /api/v3/lesson/tag': { request: TagRecord }
  'GET /api/v3/lesson/tag/lesson': { reply: LessonTags }
  /** How many students find each slide unclear. */
  'GET /api/v3/lesson/tag/lesson/teacher': {
    request: { presentation_id: Id }
    reply: { doubtCountList: number[] }
  }
}
