import type { Id } from './id'

/** The signed-in user as the service returns it. */
export interface User {
  id: Id
  /** The user's identity at the school, by which lessons and classrooms refer to people. */
  identityId?: Id
  name: string
  nickname?: string
  avatar?: string
  /** Occupation at the school: 0 not filled in, 1 teacher, 2 student, others for other staff. */
  role?: number
  school?: string
  universityId?: Id
  universityName?: string
  /** False until the user has verified the identity at the school. */
  binding?: boolean
  dateJoined?: string | number
  schoolNumber?: string
  /** Partly masked. */
  phoneNumber?: string
  /** Name and number at the school, known after a check-in. */
  identityName?: string
  identityNumber?: string
}
