/** Which classes follow a lesson that is taught in another one, the main class. */
import type { PlainKey } from '@/renderer/ui/i18n'
import { sameId, type Id } from '@/shared/records/id'
import type { Course } from './use-courses'

export const maxSelectNumber = 5

export interface CloneChoice {
  chosen: Id[]
  /** What the teacher is told about it. */
  notice?: PlainKey
}

export const includesId = (ids: Id[], id: Id): boolean => ids.some(one => sameId(one, id))

export function toggleClassroom(chosen: Id[], id: Id, mainClass: Id): CloneChoice {
  if (sameId(id, mainClass)) return { chosen, notice: 'index.selectcurclassroom' }
  if (includesId(chosen, id)) return { chosen: chosen.filter(one => !sameId(one, id)) }
  if (chosen.length >= maxSelectNumber) return { chosen, notice: 'index.clonemaxnum' }
  return { chosen: [...chosen, id] }
}

/** All classes of a course: chosen as far as there is room, or dropped when they are all chosen. */
export function toggleCourse(chosen: Id[], classrooms: Id[], mainClass: Id): CloneChoice {
  const selectable = classrooms.filter(id => !sameId(id, mainClass))
  if (selectable.length === 0) return { chosen, notice: 'index.selectcurclassroom' }
  const missing = selectable.filter(id => !includesId(chosen, id))
  if (missing.length === 0) return { chosen: chosen.filter(id => !includesId(selectable, id)) }
  const room = Math.max(maxSelectNumber - chosen.length, 0)
  const more = [...chosen, ...missing.slice(0, room)]
  return { chosen: more, ...(more.length >= maxSelectNumber && { notice: 'index.clonemaxnum' }) }
}

const storageKey = 'cloneClassroomsSelected'

/**
 * The choice that was confirmed last, if it was made for this main class. Classes that are gone, or that only
 * another teacher of this computer has, could not be dropped by hand.
 */
export function savedClones(mainClass: Id, courses: Course[]): Id[] {
  try {
    const { classroom, cloneClassrooms = [] } = JSON.parse(localStorage.getItem(storageKey) ?? '{}')
    if (!sameId(classroom, mainClass)) return []
    const known = courses.flatMap(course => course.classrooms.map(({ id }) => id))
    return cloneClassrooms.filter((id: Id) => includesId(known, id))
  } catch (error) {
    console.error('[savedClones] exception:%s', error)
    return []
  }
}

export function saveClones(classroom: Id, cloneClassrooms: Id[]): void {
  localStorage.setItem(storageKey, JSON.stringify({ classroom, cloneClassrooms }))
}
