import { Roles } from '@/shared/constants'
import type { Person } from './people'
import type { World } from './world'

export interface Course {
  id: number
  name: string
  /** Who may add classrooms to it. */
  ownerId: number
}

export interface Classroom {
  id: number
  name: string
  courseId: number
  /** Taught together with another classroom; its lessons belong to that one. */
  clone: boolean
  /** Students join the classroom with it. */
  inviteCode: string
  /** Who may join: everybody, people of the school alone, or nobody. */
  joining: 'everybody' | 'school' | 'nobody'
  limit: number
  /** An extra-large class needs a permission, good for this many more lessons. */
  permittedLessons?: number
  /** Role of each member, by his person id. */
  members: Map<number, Roles>
  /** Groupings of the class, each into teams. */
  groups: Group[]
}

export interface Group {
  id: number
  name: string
  teams: { id: number; name: string; members: number[] }[]
}

export function studentsOf(world: World, classroom: Classroom): Person[] {
  return [...classroom.members]
    .filter(([, role]) => role === Roles.STUDENT)
    .map(([id]) => world.people.get(id)!)
}
