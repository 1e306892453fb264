import type { Id } from './id'

/** The signed-in user as the service returns it. */
export interface User {
  id: Id
  /** Who the user is at his school; what lessons and classrooms know people by. */
  identityId?: Id
  name: string
  nickname?: string
  avatar?: string
  /** What he is at his school: 0 not filled in, 1 teacher, 2 student, others for other staff. */
  role?: number
  school?: string
  universityId?: Id
  universityName?: string
  /** False while he has yet to prove that he belongs to his school. */
  binding?: boolean
  dateJoined?: string | number
  schoolNumber?: string
  /** Partly masked. */
  phoneNumber?: string
  /** Name and number at the school, known once he has checked in to a lesson. */
  identityName?: string
  identityNumber?: string
}
