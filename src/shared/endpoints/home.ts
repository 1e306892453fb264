/*
 * Types the calls that list running lessons, fetch system messages and report on one by its id,
 * and send usage logs; `index.ts` merges these entries by key.
 */
import type { Id } from '../records/id'
import type { OnLessonClassroom } from '../records/lesson'

/**
 * In both lesson lists the reply may be null and its field null or absent, so check both levels
 * before iterating.
 */
export interface Endpoints {
  'GET /api/v3/classroom/on-lesson': { reply: { onLessonClassrooms?: OnLessonClassroom[] | null } | null }
  'GET /v/course_meta/on_lesson_courses': { reply: { on_lessons?: OldLesson[] | null } | null }
  'GET /c27/online_courseware/lmr/system_message/': {
    /**
     * Sent as the query here, but as the JSON body in the two POSTs below.
     */
    request: Client
    reply: { jump_link: string; has_message: boolean; results: SystemMessage[] }
  }
  'POST /c27/online_courseware/lmr/system_message/{id}/exposure/': { request: Client }
  'POST /c27/online_courseware/lmr/system_message/{id}/hits/': { request: Client }
  /** Usage reports. */
  'POST /video-log/log/track/': { request: object }
}

interface Client {
  client_type: number
}

/** A running lesson that an older client teaches. */
interface OldLesson {
  lesson_id: Id
  ppt_version: number
  clone?: boolean
  open_teacher: boolean
  classroom_has_permission: boolean
  classroom: { id: Id; name: string; course: { id: Id; name: string } }
}

export interface SystemMessage {
  id: number
  title: string
  content: string
  /** Opens in the browser. */
  link: string
}
