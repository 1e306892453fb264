import type { Id } from './id'

/** One of the teacher's courses, with the classrooms that the teacher has in it. */
export interface CourseEntry {
  courseId: Id
  courseName: string
  /** The teacher may add classrooms to it. */
  teacherManage: boolean
  /** 0 for a course that belongs to no university. */
  universityId?: Id
  classrooms: { classroomId: Id; classroomName: string }[]
  archived?: boolean
  /** Taught recently. */
  active?: boolean
  /** Address of a picture. */
  universityLogo?: string
}

export interface Chapter {
  id: Id
  name: string
  section_leaf_list: { id: Id; name: string }[]
}
