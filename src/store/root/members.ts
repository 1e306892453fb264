/*
 * Holds the lesson's member list, its check-ins and the state of the rollcall. Most fields are
 * replaced whole through generated setters, while `addMember` and `mergeMembers` work on the list
 * by member id. The first keeps a record that is already there, the second overwrites it.
 */
import type { RollcallModel, RollcallRange, RollcallStatus } from '@/shared/constants'
import type { Absentee } from '@/shared/endpoints/members'
import { sameId } from '@/shared/records/id'
import type { Member, RollcallPick, Signin } from '@/shared/records/member'
import { setters } from '../setters'

export interface MembersState {
  members: Member[]
  /** Who had not checked in when that was last read. */
  absence: { totalNum: number; items: Absentee[] } | null
  signinList: Signin[]
  visibleMembers: boolean
  visibleRollcall: boolean
  /**
   * Status, model and range outlive a lesson: `reset` in reset.ts restores the other fields here
   * but not these three.
   */
  rollcallStatus: RollcallStatus
  rollcallSelected: RollcallPick | null
  rollcallModel: RollcallModel
  isSmallRollcall: boolean
  rollcallRange: RollcallRange
}

export const membersState = (): MembersState => ({
  members: [],
  absence: null,
  signinList: [],
  visibleMembers: false,
  visibleRollcall: false,
  rollcallStatus: 0,
  rollcallSelected: null,
  rollcallModel: 1,
  isSmallRollcall: false,
  rollcallRange: 0,
})

export const membersMutations = {
  ...setters<MembersState>()({
    setMembers: 'members',
    setAbsence: 'absence',
    setSigninList: 'signinList',
    setVisibleMembers: 'visibleMembers',
    setVisibleRollcall: 'visibleRollcall',
    setRollcallStatus: 'rollcallStatus',
    setRollcallSelected: 'rollcallSelected',
    setRollcallModel: 'rollcallModel',
    setIsSmallRollcall: 'isSmallRollcall',
    setRollcallRange: 'rollcallRange',
  }),
  /** Ignores a member who is already listed. */
  addMember(state: MembersState, member: Member) {
    if (!state.members.some(other => sameId(other?.id, member.id))) state.members.push(member)
  },
  /** Each replaces the member with its id, in place, or is appended. */
  mergeMembers(state: MembersState, members: Member[]) {
    // A Map keeps a key's first position but its last value: 1, 2 merged with a newer 2 and 3
    // gives 1, newer 2, 3. `String` makes 7 and '7' one key, and duplicates within either list
    // collapse too.
    state.members = [...new Map([...state.members, ...members].map(one => [String(one.id), one])).values()]
  },
}
