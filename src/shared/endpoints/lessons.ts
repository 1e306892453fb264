/** Only the check-in names a lesson. All other calls are about the one in the window's token. */
import type { Roles } from '../constants'
import type { Id } from '../records/id'
import type { Lesson, OnLessonClassroom, University } from '../records/lesson'
import type { Member } from '../records/member'
import type { NoData } from '.'

export interface Endpoints {
  /** By the lesson's id or by an invitation code. `source` says where the user comes from. */
  'POST /api/v3/lesson/checkin': {
    request: { source: number; lessonId?: Id; inviteCode?: string; joinIfNotIn?: boolean }
    reply: JoinedLesson
    /** The school to which the user must be bound first. */
    refusal: { university_name?: string }
  }
  'POST /api/v3/lesson/add': { request: NewLesson; reply: { lessonId: Id } }
  'POST /api/v3/lesson/end': NoData
  'POST /api/v3/lesson/change-lesson-name': { request: { lessonId: Id; lessonName: string } }
  /** Reminds the class on their phones that the lesson has begun. */
  'POST /api/v3/lesson/start-lesson-notify': NoData
  /** Ends a lesson of an older client. */
  'POST /api/end_lesson': {
    request: { is_web: true; UserID: number; Version: number; Language: string; LessonID: Id }
  }
  'GET /api/v3/lesson/basic-info': { reply: Lesson | null }
  'GET /api/v3/lesson/university-info': { reply: Partial<University> | null }
  'GET /api/v3/lesson/get-invitation': { reply: Invitation | null }
  /** The text of a QR code that is valid for a few seconds. */
  'GET /api/v3/lesson/fetch-dynamic-invitation': { reply: { qrContent: string } | null }
  /** In check-in order. Pages count from 1. */
  'GET /api/v3/lesson/checkin-list': {
    request: { page_size: number; current_page: number; meeting: boolean }
    reply: { currentPage?: number; totalNum?: number; items?: CheckedIn[] } | null
  }
}

export interface LessonCheckin {
  /** Authenticates the lesson socket. */
  lessonToken: string
  /** Who the user is in this lesson. */
  identityId?: Id
  role?: Roles
  isGuest?: boolean
  identityName?: string
  identityNumber?: string
}

/** The reply for a lesson that an older client teaches. */
export interface OldLessonCheckin {
  addin_v: number
  is_teacher: boolean
  lesson_id: Id
}

/** What a check-in has opened. */
export type JoinedLesson = (OnLessonClassroom & LessonCheckin) | OldLessonCheckin

export const isOldLesson = (lesson: JoinedLesson): lesson is OldLessonCheckin =>
  'addin_v' in lesson && Boolean(lesson.addin_v)

export interface NewLesson {
  classroomId: Id
  title: string
  reservationId?: Id
  chapterId?: Id | null
  sectionId?: Id | null
  /** Classes that are taught together with it. */
  CloneClassrooms?: Id[]
  /** A test lesson, left out of all statistics. */
  informal?: true
  /** Students check in by a changing code. */
  qrCodeState?: number
}

export type Invitation = Pick<Lesson, 'qrImage' | 'qrContent' | 'inviteCode'>

export type CheckedIn = Pick<Member, 'name' | 'avatar' | 'schoolNumber' | 'role'> &
  Partial<Pick<Member, 'joined' | 'video' | 'audio'>> & { identityId: Id }
