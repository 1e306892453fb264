import type { Roles } from '../constants'
import type { Chapter, CourseEntry } from '../records/course'
import type { Id } from '../records/id'
import type { Classroom } from '../records/lesson'

export interface Endpoints {
  'GET /api/v3/classroom/drop-down': { reply: { courses: CourseEntry[] } }
  /** In the course `courseId`, or in a new one called `courseName`. */
  'POST /api/v3/classroom/create': {
    request: { classroomName: string; courseId?: Id; courseName?: string }
    reply: NewClassroom
  }
  'GET /api/v3/classroom/basic-info': {
    request: { classroom_id: Id }
    reply: (Classroom & { courseId?: Id; role?: Roles }) | null
  }
  /** Whether a new lesson may use a changing QR code, and whether the teacher last chose one. */
  'GET /api/v3/classroom/lesson-config': {
    request: { universityId: Id; classroomId: Id }
    reply: { qrCodeConfig?: { permission?: number; userState?: number } } | null
  }
  'GET /api/classroom_course_chapter': {
    request: { classroom_id: Id }
    reply: { course_chapter_tree?: Chapter[] }
  }
}

export interface NewClassroom {
  classroomId: Id
  courseId: Id
}
