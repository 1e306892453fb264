/** The check-in list itself is in `lessons.ts`. */
import type { Id } from '../records/id'
import type { Member, RollcallStudent } from '../records/member'
import type { CheckedIn } from './lessons'

export interface Endpoints {
  'GET /api/v3/lesson/uncheckin-list': { reply: { totalNum?: number; items?: Absentee[] } | null }
  /** By a part of the name or the student number, among those who have checked in and those who have not. */
  'GET /api/v3/lesson/search-member': {
    request: { query: string; meeting: boolean }
    reply: { items?: (CheckedIn & Pick<Member, 'participate'>)[] } | null
  }
  /** The whole class. */
  'GET /api/v3/lesson/query-student-list': { reply: { list?: RosterEntry[] } | null }
}

/** A student who has not checked in. */
export type Absentee = Pick<Member, 'id' | 'name' | 'avatar' | 'schoolNumber'> & { identityId?: Id }

/** Has at least one of the two ids. */
export type RosterEntry = Omit<RollcallStudent, 'uid'> & { identityId?: Id }
