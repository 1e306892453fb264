import type { RosterEntry } from '@/shared/endpoints/members'
import { sameId } from '@/shared/records/id'
import type { RollcallPick, RollcallStudent } from '@/shared/records/member'

/** What the container gives every view. */
export interface ViewProps {
  checkinCount: number
  selectedUsers: RollcallPick[]
  focusOrder: number
  allStudents: RollcallStudent[]
}

/** The control that the presenter remote would press. */
export const Focus = { none: 0, shrink: 1, main: 2 } as const

export const nameOf = (student: RollcallStudent) => student.name || student.username || ''
export const numberOf = (student: RollcallStudent) => student.sid || student.schoolNumber || ''

export const randomIndex = (length: number) => Math.floor(Math.random() * length)
export const randomEntry = <T>(list: T[]): T | undefined => list[randomIndex(list.length)]

export function rosterOf(entries: RosterEntry[]): RollcallStudent[] {
  return entries.flatMap(({ identityId, id, ...student }) => {
    const uid = identityId ?? id
    return uid === undefined ? [] : [{ ...student, id, uid }]
  })
}

/** The service's pick, completed from the list. The service's fields stay where the list has none. */
export function withDetails(pick: RollcallPick, list: RollcallStudent[]): RollcallPick {
  // Somebody else's user id may be the same number.
  const entry = list.find(({ uid }) => sameId(uid, pick.uid)) ?? list.find(({ id }) => sameId(id, pick.uid))
  if (!entry) return pick
  return {
    ...pick,
    name: nameOf(entry) || nameOf(pick),
    avatar: entry.avatar || pick.avatar,
    sid: entry.sid || pick.sid,
    schoolNumber: entry.schoolNumber || pick.schoolNumber,
  }
}
