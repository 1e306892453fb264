import type { FromAddin } from '../addin-messages'
import type { LectureAssistantState, LessonType, ReservationType, Roles } from '../constants'
import type { AgentConfig } from './ai'
import type { Id } from './id'
import type { Presentation, Slide } from './presentation'

export interface LessonTeacher {
  identityId: Id
  userId?: Id
  name: string
  avatar?: string
}

/** The current lesson: the service's record, its invitation, and the current slide. */
export interface Lesson {
  lessonId: Id
  /** The spelling in some replies and messages; the store copies it into `id`. */
  lessonid?: Id
  id?: Id
  lessonID?: Id
  title?: string
  classroomId?: Id
  courseId?: Id
  universityId?: Id
  type?: LessonType
  reservationType?: ReservationType
  teacher?: LessonTeacher
  /** Milliseconds since the epoch. */
  startTime?: number
  /** Greater than 0 once the lesson has ended. */
  endTime?: number
  /** The user attends through a classroom that follows another one's lesson. */
  clone?: boolean
  /** A test lesson. */
  informal?: boolean
  /** The invitation's QR code changes every few seconds. */
  qrCodeState?: boolean
  qrImage?: string
  qrContent?: string
  inviteCode?: string
  /** The lesson is run by the director's station. */
  hasLiveCaster?: boolean
  digitalPen?: boolean
  lessonCompanionState?: LectureAssistantState
  /** The lecture companion's agent, and its settings. */
  agentId?: number
  agentConfig?: AgentConfig
  /** Presentation shown, its slide (counted from 1), that slide's id, and the build step. */
  presentation?: Id
  presentationId?: Id
  si?: number
  sid?: Id
  step?: number
  total?: number
  /** Slide last shown of each presentation. */
  records?: Record<string, { si: number; sid: Id }>
  /** Deck of the courseware library being taught. */
  collectionId?: Id
  /**
   * Each deck of the courseware library by its id, and each file of PowerPoint on macOS: its presentation, and the
   * service's ids of the slides by the deck's own. A file is known again by `pictures`, or else by its `path`.
   */
  decks?: Record<
    string,
    { presentation: Id; slideIds: Record<string, Id | undefined>; path?: string; pictures?: string[] }
  >
  /** Its cloud documents by presentation id, with what their slides are recognised by. */
  documents?: Record<string, Pick<Presentation, 'id' | 'title' | 'slides'>>
  /** PowerPoint's shows on Windows by presentation, as they began, with the origin of their display. Null once ended. */
  shows?: Record<
    string,
    (FromAddin<'showpresentation'> & { place: Pick<FromAddin<'beginslideshow'>, 'left' | 'top'> }) | null
  >
  /** Its open problems by id, each with its slide. That may be deleted while the client is closed. Null once collected. */
  openProblems?: Record<string, (Pick<Slide, 'id' | 'problem'> & { presentation: Id; index: number }) | null>
  /** Blackboard shown last. */
  boardId?: Id
}

/** A classroom in which a lesson is running now. */
export interface OnLessonClassroom {
  classroomId: Id
  classroomName: string
  courseId: Id
  courseName: string
  lessonId: Id
  /** The signed-in user's role in this classroom. */
  role: Roles
  /** 5 for lessons of the current kind. */
  version: number
  /** The classroom follows the lesson of another one. */
  clone: boolean
  /** The signed-in user has opened the lesson. */
  openTeacher: boolean
}

export interface Classroom {
  id?: Id
  classroomId?: Id
  name?: string
  courseId?: Id
  courseName?: string
  studentCount?: number
  pro?: boolean
}

export interface University {
  universityId: Id
  universityName: string
}

/** Any message of the lesson socket; `op` says which. */
export interface LessonSocketMessage {
  op: string
  lessonid?: Id
  msgid?: number | string
  [field: string]: unknown
}
