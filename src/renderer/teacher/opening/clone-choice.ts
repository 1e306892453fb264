/** The choice of clone classes, which follow the lesson of the main class. */
import type { PlainKey } from '@/renderer/ui/i18n'
import { sameId, type Id } from '@/shared/records/id'
import type { Course } from '@/renderer/features/courses/use-courses'

export const maxSelectNumber = 5

export interface CloneChoice {
  chosen: Id[]
  /** The warning to show, if any. */
  notice?: PlainKey
}

export const includesId = (ids: Id[], id: Id): boolean => ids.some(one => sameId(one, id))

export function toggleClassroom(chosen: Id[], id: Id, mainClass: Id): CloneChoice {
  if (sameId(id, mainClass)) return { chosen, notice: 'index.selectcurclassroom' }
  if (includesId(chosen, id)) return { chosen: chosen.filter(one => !sameId(one, id)) }
  if (chosen.length >= maxSelectNumber) return { chosen, notice: 'index.clonemaxnum' }
  return { chosen: [...chosen, id] }
}

/** Toggles a whole course: selects its classes up to the limit, or deselects them if all are selected. */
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
 * The last confirmed choice, if it was made for this main class. Unknown classes (deleted, or another
 * teacher's) are dropped, because the panel could not deselect them.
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
