/*
 * Fetches the courses and keeps the selection as a pair of ids, from which the selected course,
 * its classrooms and the classroom are computed. Writing an id therefore updates everything
 * derived from it, and an id that matches nothing is tolerated.
 */
import { API } from '@/renderer/common/api'
import { callService, unwrap } from '@/renderer/common/call-service'
import type { CourseEntry } from '@/shared/records/course'
import { sameId, type Id } from '@/shared/records/id'
import { computed, ref } from 'vue'

const named = (course: CourseEntry) => ({
  ...course,
  id: course.courseId,
  name: course.courseName,
  classrooms: course.classrooms.map(room => ({ ...room, id: room.classroomId, name: room.classroomName })),
})
export type Course = ReturnType<typeof named>

/** The teacher's courses with their classrooms, and the current selection. */
export function useCourses() {
  const courses = ref<Course[]>([])
  const chosen = ref<{ courseId?: Id; classroomId?: Id }>({})

  // Undefined while the chosen id is not in the list; the classrooms are then empty.
  const course = computed(() => courses.value.find(({ id }) => sameId(id, chosen.value.courseId)))
  const classrooms = computed(() => course.value?.classrooms ?? [])
  /** One classroom of the course is always selected; the first by default. */
  const classroom = computed(
    () => classrooms.value.find(({ id }) => sameId(id, chosen.value.classroomId)) ?? classrooms.value[0],
  )

  const courseId = computed({
    get: () => course.value?.id,
    // Another course replaces the whole choice, which drops the old classroom id. Setting the same
    // course again changes nothing, so the chosen classroom survives.
    set: id => void (sameId(id, courseId.value) || (chosen.value = { courseId: id })),
  })
  const classroomId = computed({
    get: () => classroom.value?.id,
    set: id => void (chosen.value.classroomId = id),
  })

  /** Selects the given course and classroom, or else the first course. */
  async function loadCourses(wanted?: { courseId: Id; classroomId: Id }): Promise<void> {
    const found = unwrap(await callService('GET', API.index.classroom_drop_down)).courses
    // An empty answer leaves the earlier list in place.
    if (found.length) courses.value = found.map(named)
    chosen.value = wanted ?? { courseId: courses.value[0]?.id }
  }

  return { courses, course, courseId, classrooms, classroom, classroomId, loadCourses }
}
