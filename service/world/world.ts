import { randomBytes, randomInt } from 'node:crypto'
import type { Classroom, Course } from './classrooms'
import type { Lesson } from './lessons'
import type { AiAgent, SystemMessage } from './notices'
import type { Person } from './people'
import type { Reservation } from './reservations'
import type { SignIn } from './sign-in'

/**
 * All that one edition of the service knows. It lives in memory and changes only by requests; each area
 * keeps its records here and has its rules in a file of its own beside this one.
 */
export interface World {
  /** Index of the edition, and the host name that its clients use. */
  readonly edition: number
  readonly host: string
  readonly university: { id: number; name: string }
  readonly people: Map<number, Person>
  readonly courses: Map<number, Course>
  readonly classrooms: Map<number, Classroom>
  readonly lessons: Map<string, Lesson>
  readonly reservations: Map<number, Reservation>
  readonly systemMessages: SystemMessage[]
  readonly agents: AiAgent[]
  readonly signIn: SignIn
  /** An id that nothing in this edition has, nor anything in another one. */
  newId(): number
}

/** Ids of an edition start here; they never meet another edition's. */
export const firstId = (edition: number): number => edition * 10_000_000 + 1000

export const secret = (): string => randomBytes(24).toString('base64url')

/** Codes that people read out and type: no letters that look like digits. */
export function readableCode(length: number): string {
  const letters = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'
  return Array.from({ length }, () => letters[randomInt(letters.length)]).join('')
}

export const digits = (length: number): string => Array.from({ length }, () => randomInt(10)).join('')
