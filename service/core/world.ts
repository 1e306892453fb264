import { randomBytes, randomInt } from 'node:crypto'
import type { Classroom, Course } from '../areas/classrooms/classrooms'
import type { Lesson } from '../areas/lessons/lessons'
import type { Person } from '../areas/people/people'

/**
 * The in-memory data of one edition. Only the records that all areas need are listed here; an area keeps its own
 * with `perWorld` and `perLesson`.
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
  /** Aborts when the service is reset or closed. Timers and held requests must end with it. */
  readonly discarded: AbortSignal
  /** Returns an id that is unique across all editions, so one used in the wrong edition finds nothing. */
  newId(): number
}

export function emptyWorld(edition: number, host: string, discarded: AbortSignal): World {
  let lastId = edition * 10_000_000 + 1000
  return {
    edition,
    host,
    university: { id: lastId, name: '云岭大学' },
    people: new Map(),
    courses: new Map(),
    classrooms: new Map(),
    lessons: new Map(),
    discarded,
    newId: () => ++lastId,
  }
}

export const secret = (): string => randomBytes(24).toString('base64url')

/** Codes that people read out and type: no letters that look like digits. */
export function readableCode(length: number): string {
  const letters = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'
  return Array.from({ length }, () => letters[randomInt(letters.length)]).join('')
}

export const digits = (length: number): string => Array.from({ length }, () => randomInt(10)).join('')
