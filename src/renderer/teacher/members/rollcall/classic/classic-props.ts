import type { RollcallPick, RollcallStudent } from '@/shared/records/member'

/** What both presentations of the classic roll call show. */
export interface ClassicProps {
  /** The face of the shuffle, or the pick. */
  user?: RollcallStudent
  isEmpty: boolean
  isWholeClass?: boolean
  /** How many have checked in. */
  count: number
  selectedUsers: RollcallPick[]
  focusOrder: number
}
