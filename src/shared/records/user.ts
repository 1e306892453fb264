import type { Id } from './id'

/** The signed-in user as the service returns it. */
export interface User {
  id: Id
  /** Who the user is at his school; what lessons and classrooms know people by. */
  identityId?: Id
  name: string
  nickname?: string
  avatar?: string
  school?: string
  dateJoined?: string | number
  schoolNumber?: string
  /** Name and number at the school, known once he has checked in to a lesson. */
  identityName?: string
  identityNumber?: string
}
